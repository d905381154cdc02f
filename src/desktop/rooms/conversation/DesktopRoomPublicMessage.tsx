import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, View } from 'react-native';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { formatRoomSystemMessage } from '@/model/room/roomSystemMessage';
import { visibleName } from '@/model/text/visibleText';
import type { OpenedAttachment } from '@/rooms/attachments/RoomAttachmentViewer';
import { RoomMessageAttachment } from '@/rooms/attachments/RoomMessageAttachment';
import { avatarFromSnapshot } from '@/rooms/roomMemberRules';
import { describeRoomMessage } from '@/rooms/transcript/describeRoomMessage';
import { formatMessageTime } from '@/rooms/transcript/roomMessageTime';
import { Icon } from '@/ui/Icon';
import { COPIED_FOR_MS, useCopyFeedback } from '@/ui/input/useCopyFeedback';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { useAnnouncement } from '@/ui/status/useAnnouncement';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useToday } from '@/ui/time/useToday';

export interface DesktopRoomMessageActions {
  onMention(member: RoomMember): void;
  onOpenAttachment(opened: OpenedAttachment): void;
}

interface Props {
  message: RoomMessage;
  /** The author's membership. Undefined if the author has left the room. */
  member: RoomMember | undefined;
  currentUserId: string;
  actions: DesktopRoomMessageActions;
}

export const DesktopRoomPublicMessage = memo(function DesktopRoomPublicMessage(props: Props) {
  const { message } = props;
  const { t } = useTranslation();
  const styles = useStyles();
  const { typography } = useChatFontSize();
  if (message.kind !== 'system') return <Message {...props} />;
  return (
    <Text tone="secondary" centred style={[styles.system, typography.system]}>
      {formatRoomSystemMessage(message, t)}
    </Text>
  );
});

function Message({ message, member, currentUserId, actions }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { typography } = useChatFontSize();
  const [hovered, setHovered] = useState(false);
  const { own, name, agent, deleted, text, ...facts } = describeRoomMessage(
    message,
    member,
    currentUserId,
  );
  const bubble = [styles.bubble, own && styles.ownBubble];
  return (
    <View style={[styles.row, own && styles.ownRow]} testID={`desktop-room-message-${message.id}`}>
      <RoomIdentityAvatar
        name={name}
        avatar={avatarFromSnapshot(message.author.avatar)}
        agent={agent}
        size={32}
        spoken={own}
      />
      <View
        onPointerEnter={() => setHovered(true)}
        onPointerLeave={() => setHovered(false)}
        style={[styles.column, own && styles.ownColumn]}
      >
        {!own && <Author name={name} agent={agent} member={member} onMention={actions.onMention} />}
        <View style={[styles.parts, own && styles.ownColumn]}>
          {deleted || text ? (
            <View style={bubble}>
              <Text tone={deleted ? 'muted' : 'primary'} style={typography.body}>
                {deleted ? t('spaces_message_deleted') : text}
              </Text>
            </View>
          ) : null}
          {facts.attachments.map((attachment) => (
            <View key={attachment.attachmentId} style={[bubble, styles.file]}>
              <RoomMessageAttachment
                roomId={message.roomId}
                attachment={attachment}
                attachments={facts.attachments}
                onOpen={actions.onOpenAttachment}
              />
            </View>
          ))}
        </View>
        {facts.sourceLabelKey && (
          <Text step="desktop.caption" tone="muted">
            {t(facts.sourceLabelKey)}
          </Text>
        )}
        <HoverLine
          createdAt={message.createdAt}
          text={facts.canCopy ? text : null}
          isShown={hovered}
        />
      </View>
    </View>
  );
}

interface AuthorProps extends Pick<DesktopRoomMessageActions, 'onMention'> {
  name: string;
  agent: boolean;
  member: RoomMember | undefined;
}

function Author({ name, agent, member, onMention }: AuthorProps) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { typography } = useChatFontSize();
  const words = (
    <Text tone="secondary" numberOfLines={1} style={typography.author}>
      {visibleName(name)}
      {agent ? ' · AI' : ''}
    </Text>
  );
  if (!member) return <View style={styles.author}>{words}</View>;
  return (
    <Pressable
      role="button"
      accessibilityLabel={t('spaces_mention_member', { name })}
      onPress={() => onMention(member)}
      style={({ hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.author,
        hovered && styles.highlighted,
      ]}
    >
      {words}
    </Pressable>
  );
}

interface HoverLineProps {
  createdAt: string;
  /** Null if there is nothing to copy. */
  text: string | null;
  isShown: boolean;
}

/**
 * The message's time and copy button, visible on hover. The line always takes up its height.
 * Otherwise the conversation would move when the pointer moves.
 */
function HoverLine({ createdAt, text, isShown }: HoverLineProps) {
  const { t } = useTranslation();
  useToday();
  const styles = useStyles();
  const [status, copy] = useCopyFeedback(text ?? '', COPIED_FOR_MS);
  useAnnouncement(status === 'copied' ? t('copied') : null);
  const [focused, setFocused] = useState(false);
  const isSeen = isShown || focused || status !== 'idle';
  return (
    <View style={[styles.hoverLine, !isSeen && styles.unseen]}>
      <Text step="desktop.caption" tone="muted" style={styles.time}>
        {formatMessageTime(Date.parse(createdAt), { yesterdayLabel: t('time_yesterday') })}
      </Text>
      {text !== null && (
        <Pressable
          role="button"
          accessibilityLabel={t(status === 'copied' ? 'copied' : 'copy')}
          onPress={copy}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
          style={styles.copy}
        >
          <Icon
            name={status === 'copied' ? 'checkmark' : 'copy-outline'}
            size={13}
            tone={status === 'failed' ? 'error' : 'secondary'}
          />
        </Pressable>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  system: { paddingHorizontal: 32, paddingTop: 2, paddingBottom: 14 },
  // The wide margin leaves as much space as the avatar takes on the other side.
  row: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 10,
    paddingLeft: 16,
    paddingRight: 58,
  },
  ownRow: { flexDirection: 'row-reverse', paddingLeft: 58, paddingRight: 16 },
  column: { flexShrink: 1, minWidth: 0, alignItems: 'flex-start' },
  ownColumn: { alignItems: 'flex-end' },
  // The margins add up to zero. Otherwise, a short message would make the column too narrow for the name.
  author: {
    maxWidth: '100%',
    marginLeft: -4,
    marginRight: 4,
    marginBottom: 2,
    paddingHorizontal: 4,
    borderRadius: 4,
    outlineColor: colors.brand,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  // Text and files have bubbles of their own, because each is as wide as its content.
  parts: { maxWidth: '100%', alignItems: 'flex-start', gap: 4 },
  bubble: {
    maxWidth: '100%',
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 12,
    backgroundColor: colors.surfaceHover,
  },
  ownBubble: { backgroundColor: colors.ownMessage },
  file: { paddingHorizontal: 4, paddingVertical: 4, borderRadius: 16 },
  hoverLine: { height: 22, flexDirection: 'row', alignItems: 'center', gap: 6 },
  unseen: { opacity: 0 },
  // Without this, selecting and copying a message would include the invisible time.
  time: { userSelect: 'none' },
  copy: { padding: 3, borderRadius: 4, outlineColor: colors.brand },
}));
