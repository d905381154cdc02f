import { useTranslation } from 'react-i18next';
import { DesktopResizeHandle } from '@/desktop/window/resize/DesktopResizeHandle';
import type { useDesktopSplitWidth } from './useDesktopSplitWidth';

/**
 * The movable edge between two panes. Use the account and the available width as its `key`, so that a running
 * drag ends when one of them changes.
 */
export function DesktopSplitResizeHandle(split: ReturnType<typeof useDesktopSplitWidth>) {
  const { t } = useTranslation();
  return (
    <DesktopResizeHandle
      {...split}
      label={t('desktop_split_resize')}
      onReset={() => split.onCommit(null)}
      style={{ left: split.width }}
      testID="desktop-split-resize"
    />
  );
}
