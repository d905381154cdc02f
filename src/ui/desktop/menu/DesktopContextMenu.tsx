import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { restoreWebModalFocus } from '@/platform/modal/webModalFocus';
import { DesktopMenu, type DesktopMenuItem } from './DesktopMenu';
import { contextMenuPosition } from './menuRules';
import type { useDesktopContextMenu } from './useDesktopContextMenu';

export type DesktopContextMenuAction = DesktopMenuItem;

export interface DesktopContextMenuProps {
  menu: ReturnType<typeof useDesktopContextMenu>;
  actions: DesktopContextMenuAction[];
}

export function DesktopContextMenu({ menu, actions }: DesktopContextMenuProps) {
  const { t } = useTranslation();
  const { anchor, close } = menu;
  const chosen = useRef<(() => void) | null>(null);

  // The chosen action runs after the menu has closed, because the action may open a dialog.
  useEffect(() => {
    if (!anchor) {
      chosen.current?.();
      chosen.current = null;
      return;
    }
    return () => void restoreWebModalFocus(anchor.trigger);
  }, [anchor]);

  if (!anchor || typeof document === 'undefined') return null;
  return (
    <DesktopMenu
      key={`${anchor.x} ${anchor.y}`}
      label={t('more')}
      items={actions.map((action) => ({
        ...action,
        onSelect: () => {
          chosen.current = action.onSelect;
          close();
        },
      }))}
      estimatedSize={{ width: 240, height: 200 }}
      place={(viewport, size) => contextMenuPosition(anchor, viewport, size)}
      style={styles.menu}
      closesOnTab
      onClose={close}
    />
  );
}

const styles = StyleSheet.create({ menu: { minWidth: 220 } });
