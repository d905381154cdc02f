import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { DesktopResizeHandle } from '@/desktop/window/resize/DesktopResizeHandle';
import {
  DESKTOP_SIDEBAR_MAX_WIDTH,
  DESKTOP_SIDEBAR_MIN_WIDTH,
  getDesktopSidebarWidth,
} from '@/desktop/window/sidebarWidth';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';

interface Props {
  width: number;
  windowWidth: number;
  onPreview: (width: number | null) => void;
  onCommit: (width: number) => void;
}

export function DesktopSidebarResizeHandle({ windowWidth, ...edge }: Props) {
  const { t } = useTranslation();
  return (
    <DesktopResizeHandle
      {...edge}
      minimum={DESKTOP_SIDEBAR_MIN_WIDTH}
      maximum={getDesktopSidebarWidth(windowWidth, DESKTOP_SIDEBAR_MAX_WIDTH)}
      label={t('desktop_sidebar_resize')}
      style={styles.edge}
      testID="desktop-sidebar-resize"
    />
  );
}

const styles = StyleSheet.create({
  // Begins at the sidebar's border, so that the handle does not cover the scroll bar.
  edge: {
    left: '100%',
    marginLeft: -StyleSheet.hairlineWidth,
    top: desktopControlMetrics.headerHeight,
  },
});
