/*
 * Draws one entry of a room's transcript, either a centred notice or a message with its author's
 * picture, text and attachments. `describeRoomMessage` first turns the message, the member and the
 * current user into plain facts, and `Speech` and `Author` draw from these. Presses are passed up
 * through `RoomMessageActions`; the menu of a long press is built here from the same facts. A row
 * keeps no state of its own.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, View } from 'react-native';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { formatRoomSystemMessage } from '@/model/room/roomSystemMessage';
import { visibleName } from '@/model/text/visibleText';
import { copyText } from '@/platform/clipboard';
import { alert } from '@/platform/dialogs';
import type { DialogButton } from '@/platform/dialogs/types';
import { labelOnPhone } from '@/platform/screenReader';
import type { OpenedAttachment } from '@/rooms/attachments/RoomAttachmentViewer';
import { RoomMessageAttachment } from '@/rooms/attachments/RoomMessageAttachment';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { describeRoomMessage, type RoomMessageFacts } from './describeRoomMessage';

/**
 * Shared by the message and the avatar, so that both react to a long press after the same time.
 */
const LONG_PRESS_MS = 350;
/**
 * The row's paddings in the styles below are built on this size and must change with it: 40 is the
 * avatar's 32 and the gap of 8, and 52 is these with the outer padding of 12.
 */
const AVATAR_SIZE = 32;

/**
 * One object serves all rows, because each call is handed the member or attachment it is about. It
 * should keep its identity between renders, or the memoized rows are drawn again.
 */
export interface RoomMessageActions {
  onMention(member: RoomMember): void;
  onOpenProfile(member: RoomMember): void;
  onOpenAttachment(opened: OpenedAttachment): void;
  onPressMessage(): void;
}

interface Props {
  message: RoomMessage;
  /** The author, if they are still a member. */
  member: RoomMember | undefined;
  currentUserId: string | undefined;
  actions: RoomMessageActions;
}

/**
 * `memo` compares the props one by one by identity, so a row is drawn again when its message or
 * member is a new object, even if the contents are equal.
 */
export const RoomMessageRow = memo(function RoomMessageRow(props: Props) {
  const { message } = props;
  return message.kind === 'system' ? <SystemLine message={message} /> : <Speech {...props} />;
});

/**
 * A notice has no author, no bubble and no press handlers, so it needs nothing but the message.
 */
function SystemLine({ message }: Pick<Props, 'message'>) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { typography } = useChatFontSize();
  return (
    <Text tone="secondary" centred style={[styles.system, typography.system]} testID="room-notice">
      {formatRoomSystemMessage(message, t)}
    </Text>
  );
}

/**
 * The person's own messages are mirrored: the row runs in reverse, the bubble has another colour
 * and the author's name is left out. The avatar is drawn on both sides.
 */
function Speech({ message, member, currentUserId, actions }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { typography } = useChatFontSize();
  const facts = describeRoomMessage(message, member, currentUserId);
  const { own, name, text, attachments, deleted } = facts;
  // Undefined for the person's own messages and for authors who are no longer members. The same
  // value decides whether a long press on the avatar does something and whether the menu offers a
  // mention.
  const mention = member && facts.canMention ? () => actions.onMention(member) : undefined;

  // For a deleted message `text` is empty and `attachments` has no entries, so this notice is all
  // that the bubble holds.
  const shownText = deleted ? t('spaces_message_deleted') : text;
  const source = facts.sourceLabelKey && t(facts.sourceLabelKey);
  // The person's own messages show no author, so a screen reader needs the name in the label.
  const ownWords = [t('spaces_me'), shownText, source].filter(Boolean).join(', ');

  // The attachments get this function too, so a long press on a picture opens the same menu as one
  // on the text around it.
  function showActions(): void {
    const buttons: DialogButton[] = [];
    // Copies `text` and not `shownText`, so the notice of a deleted message can't end up on the
    // clipboard. If copying fails, the error is dropped without a message.
    if (facts.canCopy) {
      buttons.push({ text: t('copy'), onPress: () => void copyText(text).catch(() => {}) });
    }
    // Placed after copying, so a member's message with text offers copy, mention and cancel, in
    // this order.
    if (mention) buttons.push({ text: t('spaces_mention_member', { name }), onPress: mention });
    // Cancel is added after the check and doesn't count as an action. The person's own picture
    // without text has nothing to copy and nobody to mention, so no dialog opens.
    if (buttons.length > 0)
      alert('', undefined, [...buttons, { text: t('cancel'), style: 'cancel' }]);
  }

  return (
    <View style={[styles.row, own && styles.ownRow]} testID={`room-message-${message.sequence}`}>
      <Author
        facts={facts}
        onPress={member && (() => actions.onOpenProfile(member))}
        onLongPress={mention}
      />
      <Pressable
        // As a single element for screen readers, the message would hide the buttons of its
        // attachments.
        accessible={attachments.length === 0}
        {...labelOnPhone(own && attachments.length === 0 ? ownWords : undefined)}
        onPress={actions.onPressMessage}
        onLongPress={showActions}
        delayLongPress={LONG_PRESS_MS}
        style={[styles.column, own && styles.ownColumn]}
      >
        {!own && (
          <View style={styles.author}>
            <Text
              tone={facts.offline ? 'tertiary' : 'secondary'}
              numberOfLines={1}
              style={[styles.name, typography.author]}
            >
              {visibleName(name)}
            </Text>
            {facts.agent && (
              <Text
                tone={facts.offline ? 'tertiary' : 'brand'}
                style={[styles.ai, typography.author]}
              >
                · AI
              </Text>
            )}
          </View>
        )}
        <View
          style={[
            styles.content,
            !facts.imageOnly && [styles.bubble, own ? styles.ownBubble : styles.otherBubble],
            facts.imageOnly && own && styles.ownColumn,
            attachments.length > 0 && !facts.imageOnly && styles.withAttachments,
          ]}
        >
          {shownText ? (
            <Text
              tone={deleted ? 'muted' : 'primary'}
              style={[styles.text, typography.body, attachments.length > 0 && styles.caption]}
              testID="room-message-text"
            >
              {shownText}
            </Text>
          ) : null}
          {attachments.map((attachment) => (
            <RoomMessageAttachment
              key={attachment.attachmentId}
              roomId={message.roomId}
              attachment={attachment}
              attachments={attachments}
              onOpen={actions.onOpenAttachment}
              onLongPress={showActions}
            />
          ))}
        </View>
        {source && (
          <Text tone="tertiary" style={styles.source}>
            {source}
          </Text>
        )}
      </Pressable>
    </View>
  );
}

/**
 * Both handlers may be missing. `Speech` gives `onPress` for a current member, and `onLongPress`
 * only if that member can also be mentioned.
 */
interface AuthorProps {
  facts: RoomMessageFacts;
  onPress?: () => void;
  onLongPress?: () => void;
}

/**
 * The picture is a button while the author is still a member. For others it is a plain view with
 * the same style, so the row keeps its layout.
 */
function Author({ facts, onPress, onLongPress }: AuthorProps) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { name, avatar, agent, ownerAvatar, ownerName, offline, participation } = facts;
  const picture = (
    <RoomIdentityAvatar
      name={name}
      avatar={avatar}
      agent={agent}
      ownerAvatar={ownerAvatar}
      ownerName={ownerName}
      offline={offline}
      size={AVATAR_SIZE}
    />
  );
  // Testing `onPress` alone is enough: without a member, `Speech` passes no `onLongPress` either.
  if (!onPress) return <View style={styles.avatar}>{picture}</View>;
  // Without a participation there is no status, and the label falls back to the one about viewing
  // the profile.
  const status = participation && t(`spaces_agent_status_${participation}`);
  return (
    <Pressable
      role="button"
      accessibilityLabel={
        status
          ? t('spaces_agent_status_accessibility', { name, status })
          : t('spaces_view_member_profile', { name })
      }
      hitSlop={6}
      onPress={onPress}
      onLongPress={onLongPress}
      delayLongPress={LONG_PRESS_MS}
      style={({ pressed }) => [styles.avatar, pressed && styles.pressed]}
      testID="room-message-avatar"
    >
      {picture}
    </Pressable>
  );
}

/**
 * In a bubble with attachments the padding drops to 6, and `caption` makes up the difference for
 * the text: 6 + 7 gives the usual 13 at the sides, and 6 + 2 the usual 8 at the top. Change these
 * numbers together, or text will sit differently in messages with and without attachments.
 */
const useStyles = themedStyles((colors) => ({
  system: { paddingHorizontal: 32, paddingVertical: 4 },
  // Leaves the width of an avatar free on the opposite side.
  row: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 8,
    paddingLeft: 12,
    paddingRight: 40,
    paddingVertical: 2,
  },
  ownRow: { flexDirection: 'row-reverse', paddingLeft: 52, paddingRight: 12 },
  avatar: { marginTop: 3 },
  pressed: { opacity: 0.6 },
  column: { flexShrink: 1, minWidth: 0, alignItems: 'flex-start', gap: 3, cursor: 'auto' },
  ownColumn: { alignItems: 'flex-end' },
  author: { maxWidth: '100%', flexDirection: 'row', gap: 4, paddingHorizontal: 2 },
  name: { flexShrink: 1 },
  ai: { flexShrink: 0, fontWeight: '500' },
  content: { maxWidth: '100%', gap: 6 },
  bubble: { paddingHorizontal: 13, paddingVertical: 8, borderRadius: 18 },
  ownBubble: { borderTopRightRadius: 6, backgroundColor: colors.ownMessage },
  otherBubble: { borderTopLeftRadius: 6, backgroundColor: colors.surfaceHover },
  withAttachments: { paddingHorizontal: 6, paddingVertical: 6 },
  text: { minWidth: 0, maxWidth: '100%', flexShrink: 1 },
  caption: { paddingHorizontal: 7, paddingTop: 2 },
  source: { fontSize: 11, lineHeight: 15, paddingHorizontal: 4 },
}));
