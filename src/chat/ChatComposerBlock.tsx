import { type RefObject, useContext, useEffect, useState } from 'react';
import { Keyboard, type TextInput, useWindowDimensions } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import type { ToastType } from '@/ui/status/Toast';
import { useModelState } from '@/ui/useModel';
import { isDictating } from '@/voice/dictation/transcriptRules';
import { useDictationInSight } from '@/voice/dictation/useDictationInSight';
import type { Chat } from './chat';
import { ChatComposer, type ChatComposerProps } from './composer/ChatComposer';
import { ChatPlusMenu } from './composer/ChatPlusMenu';
import { ComposerPlus } from './composer/ComposerPlus';
import { ComposerToolbar } from './composer/ComposerToolbar';
import { AgentCapabilityPickerSheet } from './composer/capabilities/AgentCapabilityPickerSheet';
import { useAgentCapabilities } from './composer/capabilities/useAgentCapabilities';
import { appendCapabilityInvocation } from './composer/composerText';
import { goOnAtEnd } from './composer/field/showEndOfText';
import { useComposerField } from './composer/field/useComposerField';
import { useChatComposerState } from './composer/useChatComposerState';
import { useComposerBottomInset } from './composer/useComposerBottomInset';
import { useReasoningEffortPreference } from './composer/useReasoningEffortPreference';
import { WaitingMessages } from './queue/WaitingMessages';
import { RoomWorkspaceActivityContext } from './RoomWorkspaceActivityContext';

interface Props extends Pick<ChatComposerProps, 'placeholder' | 'onPreviewUpload'> {
  chat: Chat;
  textInputRef: RefObject<TextInput | null>;
  showToast(message: string, type?: ToastType): void;
}

/** Below this width the level meter and the reasoning effort leave no space for the model's name. */
const NARROW = 360;

/** Everything below the transcript, in a conversation in which the person may write. */
export function ChatComposerBlock({ chat, showToast, ...composer }: Props) {
  const { textInputRef } = composer;
  const { uploads, sessionActions } = chat;
  const facts = useModelState(chat);
  const { showModelSelector, showSessionDetails, modelSelectorBusy } =
    useModelState(sessionActions);
  const fileDrawerOpen = useSheetsStore((sheets) => sheets.fileDrawerOpen);
  const openFileDrawer = useSheetsStore((sheets) => sheets.openFileDrawer);
  const effort = useReasoningEffortPreference(facts);
  const picker = useAgentCapabilities(facts, { state: facts.relayState, send: chat.session.send });
  const bottomInset = useComposerBottomInset(useSafeAreaInsets().bottom);

  const [menuOpen, setMenuOpen] = useState(false);
  const closeMenu = () => setMenuOpen(false);
  useEffect(() => {
    if (showModelSelector || showSessionDetails || fileDrawerOpen) setMenuOpen(false);
  }, [showModelSelector, showSessionDetails, fileDrawerOpen]);

  const isPicking = useModelState(picker, ({ visible }) => visible);
  const isCovered = showModelSelector || showSessionDetails || fileDrawerOpen || isPicking;
  const isOpen = useContext(RoomWorkspaceActivityContext);
  const sight = { isOpen, isShown: isOpen && !isCovered };
  useDictationInSight(chat.voice, sight, (message) => showToast(message, 'error'));
  /** Ends the dictation before a system picker covers the level meter. */
  const covering = (pick: () => Promise<void>) => () => {
    chat.voice.leave();
    return pick();
  };

  const isNarrow = useWindowDimensions().width < NARROW;
  const isCramped = useModelState(chat.voice, ({ phase }) => isDictating(phase)) && isNarrow;

  const model = {
    label: facts.modelLabel,
    canOpen: facts.canOpenModelSelector,
    isOpen: showModelSelector,
    busy: modelSelectorBusy,
    open() {
      textInputRef.current?.blur();
      Keyboard.dismiss();
      sessionActions.openModelSelector();
    },
  };

  return (
    <>
      <WaitingMessages chat={chat} />
      <DraftComposer
        {...composer}
        chat={chat}
        bottomInset={bottomInset}
        onInputFocus={() => {
          chat.draft.focused();
          closeMenu();
        }}
        plus={
          // Everything in the menu needs the machine, which is unknown until the session is loaded.
          facts.session && (
            <ComposerPlus
              menuOpen={menuOpen}
              onToggleMenu={() => setMenuOpen(!menuOpen)}
              testID="composer-plus"
            >
              <ChatPlusMenu
                showToast={showToast}
                fileDrawerOpen={fileDrawerOpen}
                machineOffline={facts.machineOffline}
                onClose={closeMenu}
                onPickMedia={covering(uploads.handleAttachNativeMedia)}
                onPickFile={covering(uploads.handleAttachNativeFile)}
                onOpenFileDrawer={openFileDrawer}
                onOpenCapabilities={picker.supported ? picker.open : undefined}
              />
            </ComposerPlus>
          )
        }
        toolbarActions={
          facts.session &&
          facts.canShowModelControl && (
            <ComposerToolbar model={model} effort={isCramped ? undefined : effort} />
          )
        }
      />
      <AgentCapabilityPickerSheet
        picker={picker}
        agentLabel={facts.agentLabel}
        onSelect={({ invocation }) =>
          chat.draft.setText((text) => appendCapabilityInvocation(text, invocation))
        }
        onSelected={() => goOnAtEnd(textInputRef)}
      />
    </>
  );
}

type Surroundings = Omit<Props, 'showToast'> &
  Pick<ChatComposerProps, 'bottomInset' | 'onInputFocus' | 'toolbarActions' | 'plus'>;

/** Separate from `ChatComposerBlock`, so that a key press redraws only the composer. */
function DraftComposer({ chat, ...surroundings }: Surroundings) {
  const { hasFailedUpload, ...state } = useChatComposerState(chat);
  useComposerField(chat, surroundings.textInputRef);
  return (
    <ChatComposer
      {...surroundings}
      {...state}
      voice={chat.voice}
      onInputChange={chat.draft.change}
      onSend={chat.actions.handleComposerSend}
      onAbort={chat.agentStop.handleAbort}
      onCancelUpload={chat.uploads.cancelUpload}
    />
  );
}
