import { useTranslation } from 'react-i18next';
import { ComposerActionMenu, type ComposerMenuItem } from './ComposerActionMenu';

/** An action that is undefined is not offered. */
interface ChatPlusMenuProps {
  machineOffline: boolean;
  /** Shows a failure to the person. */
  showToast(message: string): void;
  onClose(): void;
  onPickMedia?(): void;
  onPickFile?(): void;
  onOpenFileDrawer?(): void;
  fileDrawerOpen?: boolean;
  onOpenCapabilities?(): void;
}

export function ChatPlusMenu(props: ChatPlusMenuProps) {
  return <ComposerActionMenu items={useChatPlusMenuItems(props)} />;
}

/** All items need the machine. While it is offline, a press only says so, and the menu stays open. */
export function useChatPlusMenuItems(props: ChatPlusMenuProps): ComposerMenuItem[] {
  const { t } = useTranslation();
  const offers = [
    ['media', 'image-outline', 'pick_image', props.onPickMedia],
    ['file', 'document-outline', 'pick_file', props.onPickFile],
    ['browser', 'folder-outline', 'file_browser', props.onOpenFileDrawer],
    ['capabilities', 'flash-outline', 'agent_capabilities_action', props.onOpenCapabilities],
  ] as const;
  return offers.flatMap(([id, icon, label, act]) => {
    if (!act) return [];
    const onPress = () => {
      if (props.machineOffline) return props.showToast(t('machine_offline_error'));
      props.onClose();
      act();
    };
    const active = id === 'browser' ? props.fileDrawerOpen : undefined;
    return { id, icon, label: t(label), onPress, active };
  });
}
