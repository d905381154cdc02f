import type { ReactNode, RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInput, View } from 'react-native';
import { UploadStrip, type UploadStripProps } from '@/chat/uploads/UploadStrip';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import type { PlainMessageKey } from '@/i18n/keys';
import { ErrorLine } from '@/ui/status/ErrorLine';
import type { VoiceDraft } from '@/voice/dictation/voiceDraftState';
import { ComposerInputCard } from './ComposerInputCard';
import { ComposerPrimaryButton, type ComposerPrimaryButtonProps } from './ComposerPrimaryButton';
import { ComposerVoiceControl } from './ComposerVoiceControl';
import { composerArea } from './composerArea';
import { COMPOSER_MAX_LENGTH } from './composerText';
import { useDictatedInput } from './field/useDictatedInput';
import { QueuedEditBanner } from './QueuedEditBanner';
import { COMPOSER_BOTTOM_GAP } from './useComposerBottomInset';

export interface ChatComposerProps extends ComposerPrimaryButtonProps, UploadStripProps {
  input: string;
  /** Why messages have returned to the input, or why the input can't be sent. */
  returnNotice?: PlainMessageKey;
  onInputChange(text: string): void;
  onInputFocus?(): void;
  textInputRef: RefObject<TextInput | null>;
  placeholder?: string;
  editingQueued?: boolean;
  onCancelQueuedEdit?(): void;
  voice: VoiceDraft;
  voiceDisabled: boolean;
  /** The plus button with its menu. */
  plus?: ReactNode;
  toolbarActions?: ReactNode;
  bottomInset?: number;
}

/** The field for the next message, with its buttons and notices. Draft and uploads are passed in. */
export function ChatComposer(props: ChatComposerProps) {
  const { voice, textInputRef, uploadTasks, onCancelUpload, onPreviewUpload } = props;
  const { t } = useTranslation();
  const { typography } = useChatFontSize();
  const placeholder = props.placeholder ?? t('input_placeholder');
  const dictated = useDictatedInput(voice, textInputRef);

  return (
    <View style={[composerArea, { paddingBottom: props.bottomInset || COMPOSER_BOTTOM_GAP }]}>
      {props.editingQueued && <QueuedEditBanner onCancel={props.onCancelQueuedEdit} />}
      <UploadStrip
        uploadTasks={uploadTasks}
        choices={props.choices}
        onCancelUpload={onCancelUpload}
        onPreviewUpload={onPreviewUpload}
      />
      <ErrorLine
        text={props.returnNotice && t(props.returnNotice)}
        style={styles.trouble}
        testID="chat-returned"
      />
      {dictated.isReadOnly && (
        <ErrorLine text={dictated.trouble} style={styles.trouble} testID="chat-voice-error" />
      )}
      <ComposerInputCard
        inputRef={textInputRef}
        inputStyle={typography.body}
        value={props.input}
        onChangeText={dictated.isReadOnly ? undefined : props.onInputChange}
        onFocus={() => {
          props.onInputFocus?.();
          dictated.onFocus();
        }}
        placeholder={placeholder}
        accessibilityLabel={placeholder}
        maxLength={COMPOSER_MAX_LENGTH}
        testID="chat-input"
        plus={props.plus}
        leftActions={props.toolbarActions}
        rightActions={
          <>
            <ComposerVoiceControl {...dictated.control} disabled={props.voiceDisabled} />
            <ComposerPrimaryButton {...props} onSend={dictated.thenReturn(props.onSend)} />
          </>
        }
      />
    </View>
  );
}

const styles = StyleSheet.create({ trouble: { paddingHorizontal: 16 } });
