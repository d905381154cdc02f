import type { Ref, RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { ComposerInputCard } from '@/chat/composer/ComposerInputCard';
import { resolveDesktopComposerKeyboardAction } from '@/chat/composer/desktop/composerRules';
import { DesktopComposerIconButton } from '@/chat/composer/desktop/DesktopComposerButtons';
import { useConversationKeys } from '@/chat/composer/field/useConversationKeys';
import { useFocusOnOpening } from '@/chat/composer/field/useFocusOnOpening';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import { DesktopComposerMenuButton } from '@/desktop/chat/composer/DesktopComposerMenuButton';
import { DesktopComposerVoiceControl } from '@/desktop/chat/composer/DesktopComposerVoiceControl';
import type { Room } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import { EnteredRoomMessages } from '@/rooms/composer/EnteredRoomMessages';
import type { RoomComposerInputs } from '@/rooms/composer/openRoomComposer';
import { RoomAttachmentStrip } from '@/rooms/composer/RoomAttachmentStrip';
import { RoomFileNotices } from '@/rooms/composer/RoomFileNotices';
import {
  ROOM_MESSAGE_MAX_ATTACHMENTS,
  ROOM_MESSAGE_MAX_LENGTH,
} from '@/rooms/composer/roomComposerContents';
import {
  roomFileBlockReason,
  roomReadOnlyKey,
  roomSendBlockReason,
  SEND_NOTICES,
} from '@/rooms/composer/roomComposerRules';
import { UnsentInRoom } from '@/rooms/composer/UnsentInRoom';
import { useFilesFromOutside } from '@/rooms/composer/useFilesFromOutside';
import { usePlacedCursor } from '@/rooms/composer/usePlacedCursor';
import { type RoomComposerHandle, useRoomComposer } from '@/rooms/composer/useRoomComposer';
import { desktopComposerMetrics } from '@/ui/desktop/desktopTokens';
import { desktopChatFoot, desktopComposerArea } from '@/ui/desktop/workspaceMetrics';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { useDictationInSight } from '@/voice/dictation/useDictationInSight';
import { DesktopRoomMentionPopover } from './DesktopRoomMentionPopover';
import { DESKTOP_MENTION_LIST_ID, desktopMentionOptionId } from './mentionList';
import { pickDesktopRoomAttachment } from './pickDesktopRoomAttachment';
import { useMentionList } from './useMentionList';
import { useOwnFocus } from './useOwnFocus';

interface Props extends RoomComposerInputs {
  /** The ref is null if the person may not write. */
  ref?: Ref<RoomComposerHandle>;
  accountId: string;
  room: Room;
  membership: RoomMembership | null;
  /** Whether the conversation's pane is visible. */
  isOpen: boolean;
  /** Whether the composer is visible. When another pane covers it, a running dictation ends. */
  isShown: boolean;
  /** From `useOpening`. When it changes, the composer may take the cursor. */
  opening: number | null;
  /** Files that are dropped on this view are attached. */
  dropTarget: RefObject<object | null>;
}

/**
 * The composer for messages to the whole room. While the person types, only this component is drawn again.
 */
export function DesktopRoomPublicComposer({ membership, ...props }: Props) {
  const { t } = useTranslation();
  const key = roomReadOnlyKey(props.room, membership);
  // `roomReadOnlyKey` treats a deleted room like an archived one, but the deleted one has a text of its
  // own.
  const isGone = props.room.status === 'deleted' && key === 'spaces_archived_readonly';
  const readOnly = isGone ? 'spaces_unavailable_body' : key;
  if (!readOnly) return <WritableComposer {...props} />;
  return (
    <View style={desktopChatFoot}>
      <UnsentInRoom accountId={props.accountId} roomId={props.room.id} members={props.members} />
      <Text
        step="desktop.control"
        tone="secondary"
        centred
        style={styles.readOnly}
        testID="desktop-room-read-only"
      >
        {t(readOnly)}
      </Text>
    </View>
  );
}

const SEND_LABELS = {
  offline: 'desktop_room_offline_unavailable',
  interrupted: 'composer_upload_failed',
  empty: 'desktop_composer_enter_message',
} as const;

function WritableComposer(props: Omit<Props, 'membership'>) {
  const { ref, accountId, room, isOpen, isShown, opening, dropTarget, ...inputs } = props;
  const { members, offline } = inputs;
  const { t } = useTranslation();
  const { state, composer, input, dictated } = useRoomComposer(accountId, room.id, inputs, ref);
  const { selection, attachments } = state;
  const { typography } = useChatFontSize();
  usePlacedCursor(input, selection, composer);
  useConversationKeys(input, composer.dictation);
  useDictationInSight(composer.dictation, { isOpen, isShown });

  const mentions = useMentionList(composer, members, accountId);
  const active = mentions.items[mentions.activeIndex];
  const combobox = {
    role: 'combobox',
    'aria-expanded': true,
    'aria-controls': DESKTOP_MENTION_LIST_ID,
    'aria-activedescendant': active && desktopMentionOptionId(active.id),
  };

  const canAttach = roomFileBlockReason(state, offline) === null;
  useFilesFromOutside(composer, { input, mayDrop: isShown, dropTarget });
  useFocusOnOpening(input, opening);
  useOwnFocus(input, () => inputs.onShowLatest({ animated: true }));
  const blocked = roomSendBlockReason(state, offline);
  const more = t('composer_more_actions');
  const max = ROOM_MESSAGE_MAX_ATTACHMENTS;
  const isFull = attachments.length >= max;

  return (
    <View style={desktopComposerArea} testID="desktop-room-public-composer">
      <EnteredRoomMessages
        messages={state.entered}
        textStyle={typography.body}
        onRecall={composer.recall}
      />
      <RoomAttachmentStrip
        roomId={room.id}
        attachments={attachments}
        onRemove={composer.removeAttachment}
        onRetry={offline ? undefined : composer.retryAttachment}
        onPreview={composer.dictation.leave}
      />
      <ErrorLine text={state.notice && t(SEND_NOTICES[state.notice])} />
      <RoomFileNotices state={state} />
      <ErrorLine
        text={offline && state.fileTrouble === 'offline' ? t(SEND_LABELS.offline) : null}
      />
      <ErrorLine text={dictated.trouble} />
      <View>
        {state.pickerOpen && <DesktopRoomMentionPopover {...mentions} />}
        <ComposerInputCard
          desktop
          {...(state.pickerOpen && (combobox as object))}
          inputRef={input}
          inputStyle={desktopComposerMetrics.input}
          value={state.text}
          selection={selection}
          onChangeText={composer.change}
          onKeyPress={(event) => {
            const press = event.nativeEvent as unknown as KeyboardEvent;
            if (mentions.handleKey(press)) event.preventDefault();
            // Nothing can be sent while offline, so Enter adds a line break.
            else if (
              blocked !== 'offline' &&
              resolveDesktopComposerKeyboardAction(press) === 'submit'
            ) {
              event.preventDefault();
              if (!press.repeat) void composer.submit();
            }
          }}
          onFocus={dictated.onFocus}
          onBlur={() => composer.closePicker()}
          placeholder={t('spaces_message_placeholder')}
          accessibilityLabel={t('desktop_room_public_send_target', { name: room.name })}
          maxLength={ROOM_MESSAGE_MAX_LENGTH}
          testID="desktop-room-message-input"
          leftActions={
            <DesktopComposerMenuButton
              label={offline ? t(SEND_LABELS.offline) : isFull ? `${more} · ${max}/${max}` : more}
              items={[
                {
                  icon: 'image-outline',
                  label: t('pick_image'),
                  onSelect: () => void composer.attach(() => pickDesktopRoomAttachment('media')),
                },
                {
                  icon: 'document-outline',
                  label: t('pick_file'),
                  onSelect: () => void composer.attach(() => pickDesktopRoomAttachment('file')),
                },
              ]}
              disabled={!canAttach}
              testID="desktop-room-composer-add"
            />
          }
          rightActions={
            <>
              <DesktopComposerVoiceControl
                {...dictated.control}
                disabled={offline}
                disabledReason={offline ? t(SEND_LABELS.offline) : undefined}
              />
              <DesktopComposerIconButton
                icon="paper-plane"
                variant={blocked ? 'neutral' : 'primary'}
                spins={dictated.isSending}
                disabled={blocked !== null}
                accessibilityLabel={t(blocked ? SEND_LABELS[blocked] : 'send')}
                onPress={() => void composer.submit()}
                testID="desktop-room-message-send"
              />
            </>
          }
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ readOnly: { minHeight: 70, padding: 16 } });
