import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { ChatTypography } from '@/chat-page/font/chatFont';
import type { RoomMember, RoomMessage, RoomMessageAttachment } from '@/model/room/room';
import { formatRoomSystemMessage } from '@/model/room/roomSystemMessage';
import { visibleName } from '@/model/text/visibleText';
import { ExpiringAttachment } from '@/rooms/attachments/ExpiringAttachment';
import { describeRoomMessage } from '@/rooms/transcript/describeRoomMessage';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

const AVATAR_SIZE = 30;

interface Props {
  message: RoomMessage;
  /** The author, if they are still a member. */
  member: RoomMember | undefined;
  currentUserId: string;
  typography: ChatTypography;
  onOpenAttachment(attachment: RoomMessageAttachment): void;
}

export const GuestRoomMessageRow = memo(function GuestRoomMessageRow(props: Props) {
  const { message, typography } = props;
  const { t } = useTranslation();
  const styles = useStyles();
  if (message.kind !== 'system') return <Speech {...props} />;
  return (
    <Text tone="secondary" centred style={[styles.system, typography.system]} testID="room-notice">
      {formatRoomSystemMessage(message, t)}
    </Text>
  );
});

function Speech({ message, member, currentUserId, typography, onOpenAttachment }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const facts = describeRoomMessage(message, member, currentUserId);
  const { own, agent, name, deleted, sourceLabelKey } = facts;
  const text = deleted ? t('spaces_message_deleted') : facts.text;
  return (
    <View style={[styles.row, own && styles.ownRow]} testID={`room-message-${message.sequence}`}>
      <RoomIdentityAvatar
        name={name}
        avatar={facts.avatar}
        agent={agent}
        ownerAvatar={facts.ownerAvatar}
        ownerName={facts.ownerName}
        size={AVATAR_SIZE}
        spoken={own}
      />
      <View style={[styles.column, own && styles.ownColumn]}>
        {!own && (
          <Text tone="secondary" numberOfLines={1} style={[styles.author, typography.author]}>
            {visibleName(agent ? `${name} · AI` : name)}
          </Text>
        )}
        <View style={[styles.bubble, own ? styles.ownBubble : styles.otherBubble]}>
          {text ? (
            <Text
              selectable
              tone={deleted ? 'muted' : 'primary'}
              style={typography.body}
              testID="room-message-text"
            >
              {text}
            </Text>
          ) : null}
          {facts.attachments.map((attachment) => (
            <ExpiringAttachment key={attachment.attachmentId} attachment={attachment}>
              <AccessibleButton
                onPress={() => onOpenAttachment(attachment)}
                style={({ pressed }) => [styles.file, pressed && styles.pressed]}
                testID="room-attachment"
              >
                <Icon name="document-outline" size={18} tone="brand" />
                <Text tone="brand" numberOfLines={1} style={[styles.fileName, typography.body]}>
                  {visibleName(attachment.name)}
                </Text>
              </AccessibleButton>
            </ExpiringAttachment>
          ))}
        </View>
        {sourceLabelKey && (
          <Text tone="muted" style={styles.source}>
            {t(sourceLabelKey)}
          </Text>
        )}
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  system: { paddingHorizontal: 32, paddingVertical: 4 },
  // Leaves the width of an avatar free on the opposite side.
  row: { flexDirection: 'row', gap: 8, paddingRight: 38 },
  ownRow: { flexDirection: 'row-reverse', paddingRight: 0, paddingLeft: 38 },
  column: { flexShrink: 1, minWidth: 0, alignItems: 'flex-start', gap: 3 },
  ownColumn: { alignItems: 'flex-end' },
  author: { paddingHorizontal: 2 },
  bubble: {
    maxWidth: '100%',
    gap: 4,
    paddingHorizontal: 13,
    paddingVertical: 8,
    borderRadius: 18,
  },
  ownBubble: { borderTopRightRadius: 6, backgroundColor: colors.ownMessage },
  otherBubble: { borderTopLeftRadius: 6, backgroundColor: colors.surfaceHover },
  file: {
    minHeight: 32,
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    borderRadius: 8,
  },
  pressed: { opacity: 0.6 },
  fileName: { flexShrink: 1 },
  source: { fontSize: 11, lineHeight: 15, paddingHorizontal: 4 },
}));
