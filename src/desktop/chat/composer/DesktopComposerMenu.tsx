import { type RefObject, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInput, type View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { useChatPlusMenuItems } from '@/chat/composer/ChatPlusMenu';
import { AgentCapabilityPickerSheet } from '@/chat/composer/capabilities/AgentCapabilityPickerSheet';
import { useAgentCapabilities } from '@/chat/composer/capabilities/useAgentCapabilities';
import { appendCapabilityInvocation } from '@/chat/composer/composerText';
import { DesktopComposerIconButton } from '@/chat/composer/desktop/DesktopComposerButtons';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { DesktopMenu } from '@/ui/desktop/DesktopMenu';
import { useModelState } from '@/ui/useModel';
import { restoreWebModalFocus } from '@/ui/webModalFocus';

interface Props {
  chat: Chat;
  textInputRef: RefObject<TextInput | null>;
  showToast(message: string): void;
}

/** What can be added to a message, behind the button at the toolbar's left end. */
export function DesktopComposerMenu({ chat, textInputRef, showToast }: Props) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  const button = useRef<View>(null);
  const facts = useModelState(chat);
  const picker = useAgentCapabilities(facts, { state: facts.relayState, send: chat.session.send });
  const { uploads, draft } = chat;
  const close = () => {
    setOpen(false);
    restoreWebModalFocus(button.current);
  };
  const items = useChatPlusMenuItems({
    showToast,
    machineOffline: facts.machineOffline,
    onClose: close,
    onPickMedia: uploads.handleAttachNativeMedia,
    onPickFile: uploads.handleAttachNativeFile,
    onOpenFileDrawer: useSheetsStore((sheets) => sheets.openFileDrawer),
    onOpenCapabilities: picker.supported ? picker.open : undefined,
  });

  return (
    <>
      <DesktopComposerIconButton
        actionRef={button}
        icon="add"
        selected={isOpen}
        accessibilityLabel={t('composer_more_actions')}
        onPress={() => setOpen(!isOpen)}
        testID="desktop-composer-more"
      />
      {isOpen && (
        <DesktopMenu
          label={t('composer_more_actions')}
          items={items.map(({ label, onPress }) => ({ label, onSelect: onPress }))}
          estimatedSize={{ width: MENU_WIDTH, height: 140 }}
          place={(_, menu) => {
            const anchor = button.current as unknown as HTMLElement;
            const { left, top } = anchor.getBoundingClientRect();
            return { left, top: Math.max(8, top - menu.height) };
          }}
          style={styles.menu}
          closesOnTab
          onClose={close}
        />
      )}
      <AgentCapabilityPickerSheet
        picker={picker}
        agentLabel={facts.agentLabel}
        onSelect={({ invocation }) =>
          draft.setText((text) => appendCapabilityInvocation(text, invocation))
        }
        onSelected={() => textInputRef.current?.focus()}
      />
    </>
  );
}

const MENU_WIDTH = 220;

const styles = StyleSheet.create({ menu: { width: MENU_WIDTH } });
