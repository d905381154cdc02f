/*
 * Builds the composer's menu of additions and the capability picker that one of its entries opens.
 * The chat's facts decide what the picker offers, and the picker in turn decides whether the menu
 * gets a handler for opening it. A chosen capability is appended to the draft, and then the field
 * is handed to `goOnAtEnd` so that writing can continue.
 */
import { memo, type RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextInput } from 'react-native';
import type { Chat } from '@/chat/chat';
import { useChatPlusMenuItems } from '@/chat/composer/ChatPlusMenu';
import { AgentCapabilityPickerSheet } from '@/chat/composer/capabilities/AgentCapabilityPickerSheet';
import { useAgentCapabilities } from '@/chat/composer/capabilities/useAgentCapabilities';
import { appendCapabilityInvocation } from '@/chat/composer/composerText';
import { goOnAtEnd } from '@/chat/composer/field/showEndOfText';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { useModelState } from '@/ui/useModel';
import { DesktopComposerMenuButton } from './DesktopComposerMenuButton';

interface Props {
  chat: Chat;
  textInputRef: RefObject<TextInput | null>;
  showToast(message: string): void;
}

/**
 * The composer is drawn again at each key press. `memo` skips this menu as long as `chat`,
 * `textInputRef` and `showToast` stay the same objects, so callers must not create them anew for
 * each drawing.
 */
export const DesktopComposerMenu = memo(ComposerMenu);

function ComposerMenu({ chat, textInputRef, showToast }: Props) {
  const { t } = useTranslation();
  const facts = useModelState(chat);
  const picker = useAgentCapabilities(facts, { state: facts.relayState, send: chat.session.send });
  // The draft is only written here, through a function that receives the current text. The menu
  // therefore needs no copy of the text that could be out of date.
  const { uploads, draft } = chat;
  const items = useChatPlusMenuItems({
    showToast,
    machineOffline: facts.machineOffline,
    // Nothing to do, because the button closes its menu itself.
    onClose: () => {},
    onPickMedia: uploads.handleAttachNativeMedia,
    onPickFile: uploads.handleAttachNativeFile,
    onOpenFileDrawer: useSheetsStore((sheets) => sheets.openFileDrawer),
    onOpenCapabilities: picker.supported ? picker.open : undefined,
  });

  return (
    <>
      <DesktopComposerMenuButton
        label={t('composer_more_actions')}
        items={items.map(({ icon, label, onPress }) => ({ icon, label, onSelect: onPress }))}
        testID="desktop-composer-more"
      />
      <AgentCapabilityPickerSheet
        picker={picker}
        agentLabel={facts.agentLabel}
        onSelect={({ invocation }) =>
          draft.setText((text) => appendCapabilityInvocation(text, invocation))
        }
        onSelected={() => goOnAtEnd(textInputRef)}
      />
    </>
  );
}
