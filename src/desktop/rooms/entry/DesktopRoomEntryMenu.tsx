import type { RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { DesktopMenu } from '@/ui/desktop/menu/DesktopMenu';
import { desktopListMenuPosition } from '@/ui/desktop/menu/menuRules';
import type { RoomEntryStart } from './roomEntry';

interface Props {
  /** The button that opened the menu. The menu is shown beside this button. */
  triggerRef: RefObject<object | null>;
  onClose(): void;
  onChoose(start: RoomEntryStart): void;
}

const MENU_WIDTH = 210;

/**
 * A menu with two ways into a new room: create one, or join one by a link. The menu is open as long as this
 * component is mounted.
 */
export function DesktopRoomEntryMenu({ triggerRef, onClose, onChoose }: Props) {
  const { t } = useTranslation();
  const choose = (start: RoomEntryStart) => () => {
    onClose();
    onChoose(start);
  };
  return (
    <DesktopMenu
      label={t('spaces_add_room')}
      items={[
        {
          icon: 'people-outline',
          label: t('spaces_create_action'),
          onSelect: choose('create'),
          testID: 'desktop-room-entry-menu-create',
        },
        {
          icon: 'link-outline',
          label: t('spaces_enter_link'),
          onSelect: choose('join-link'),
          testID: 'desktop-room-entry-menu-join',
        },
      ]}
      estimatedSize={{ width: MENU_WIDTH, height: 74 }}
      place={(viewport, menu) =>
        triggerRef.current instanceof HTMLElement
          ? desktopListMenuPosition(triggerRef.current.getBoundingClientRect(), viewport, menu)
          : { left: 8, top: 48 }
      }
      style={{ width: MENU_WIDTH }}
      showsFocusRing
      onClose={onClose}
    />
  );
}
