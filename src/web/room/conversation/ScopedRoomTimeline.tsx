import { memo, useEffect, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, View, type ViewStyle } from 'react-native';
import { chatWidth } from '@/chat/notices/chatWidth';
import type { ChatTypography } from '@/chat-page/font/chatFont';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { isHiddenRoomSystemMessage } from '@/rooms/transcript/roomSystemMessage';
import { Button } from '@/ui/input/Button';
import { ScopedRoomMessageRow } from './ScopedRoomMessageRow';

interface Props {
  /** In ascending sequence. */
  messages: readonly RoomMessage[];
  members: readonly RoomMember[];
  currentUserId: string;
  typography: ChatTypography;
  hasOlder: boolean;
  loadingOlder: boolean;
  loadOlder(): void;
  /** A new one leads to the newest message. */
  arrival: object;
  onOpenAttachment(attachmentId: string): void;
}

/**
 * The messages of a room, the newest at the bottom. The frame is turned round, so the browser counts
 * from there: it opens at the newest message, and what is put above moves nothing that is read.
 */
export const ScopedRoomTimeline = memo(function ScopedRoomTimeline(props: Props) {
  const { messages, members, arrival, hasOlder, loadingOlder, loadOlder, ...row } = props;
  const { t } = useTranslation();
  const frame = useRef<ScrollView>(null);
  const followed = useRef(arrival);
  useEffect(() => {
    if (followed.current === arrival) return;
    followed.current = arrival;
    frame.current?.scrollToEnd({ animated: true });
  }, [arrival]);
  const membersById = useMemo(() => new Map(members.map((one) => [one.id, one])), [members]);

  return (
    <ScrollView
      ref={frame}
      style={[styles.frame, keepsItsPlace]}
      contentContainerStyle={styles.content}
      testID="room-messages"
    >
      <View style={[chatWidth, styles.column]}>
        {hasOlder && (
          <Button
            pill
            tone="plain"
            label={t('scoped_room_load_older')}
            busy={loadingOlder}
            onPress={loadOlder}
            testID="room-older"
          />
        )}
        {messages.map(
          (message) =>
            !isHiddenRoomSystemMessage(message) && (
              <ScopedRoomMessageRow
                key={message.id}
                {...row}
                message={message}
                member={membersById.get(message.author.membershipId)}
              />
            ),
        )}
      </View>
    </ScrollView>
  );
});

/**
 * The browser's own way of holding a row would move a list that is turned round. What happens in the
 * frame concerns nobody outside, so a key press in the composer does not make it look at every row.
 */
const keepsItsPlace = { overflowAnchor: 'none', contain: 'strict' } as ViewStyle;

const styles = StyleSheet.create({
  frame: { flex: 1, flexDirection: 'column-reverse' },
  content: { flexGrow: 1, flexShrink: 0 },
  column: { gap: 12, paddingHorizontal: 12, paddingVertical: 14 },
});
