import { memo, type RefObject, useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { chatWidth } from '@/chat/notices/chatWidth';
import { ScrollToLatestButton } from '@/chat/transcript/ScrollToLatestButton';
import type { ChatTypography } from '@/chat-page/font/chatFont';
import type { RoomMember, RoomMessage, RoomMessageAttachment } from '@/model/room/room';
import { RoomTimeline, type RoomTimelineHandle } from '@/rooms/transcript/timeline/RoomTimeline';
import { useTranscript } from '@/rooms/transcript/useTranscript';
import { useAppIsActive } from '@/sync/relay/status/useAppIsActive';
import { Button } from '@/ui/input/Button';
import { GuestRoomMessageRow } from './GuestRoomMessageRow';

interface Props {
  /** In ascending sequence. */
  messages: readonly RoomMessage[];
  members: readonly RoomMember[];
  currentUserId: string;
  typography: ChatTypography;
  hasOlder: boolean;
  loadingOlder: boolean;
  loadOlder(): void;
  onFollowing(follows: boolean): void;
  onOpenAttachment(attachment: RoomMessageAttachment): void;
  ref: RefObject<RoomTimelineHandle | null>;
}

/**
 * If the list has at most this many messages, all are drawn, so that the browser's search finds
 * them. Most guests never load more. A higher number would make a busy room slow.
 */
const DRAWN_WHOLE = 200;

/** The messages of a room, the newest at the bottom. */
export const GuestRoomTimeline = memo(function GuestRoomTimeline(props: Props) {
  const { ref, messages, members, currentUserId, typography, onOpenAttachment } = props;
  const { t } = useTranslation();
  const [isAtEnd, setAtEnd] = useState(true);
  const { shown, authorOf, speakerOf } = useTranscript({
    messages,
    members,
    currentUserId,
    isWatched: useAppIsActive(),
  });
  const renderRow = useCallback(
    (message: RoomMessage) => (
      <GuestRoomMessageRow
        message={message}
        member={authorOf(message)}
        currentUserId={currentUserId}
        typography={typography}
        onOpenAttachment={onOpenAttachment}
      />
    ),
    [authorOf, currentUserId, typography, onOpenAttachment],
  );

  function reportFollowing(follows: boolean): void {
    setAtEnd(follows);
    props.onFollowing(follows);
  }

  return (
    <View style={styles.frame}>
      <RoomTimeline
        ref={ref}
        messages={shown}
        renderRow={renderRow}
        speakerOf={speakerOf}
        header={
          <View style={[chatWidth, styles.head]}>
            {props.hasOlder && (
              <Button
                pill
                tone="plain"
                label={t('scoped_room_load_older')}
                busy={props.loadingOlder}
                onPress={props.loadOlder}
                testID="room-older"
              />
            )}
          </View>
        }
        active
        onFollowing={reportFollowing}
        wholeUpTo={DRAWN_WHOLE}
        rowStyle={styles.row}
        testID="room-messages"
      />
      {!isAtEnd && (
        <ScrollToLatestButton
          desktop
          onPress={() => ref.current?.toLatest({ animated: true })}
          testID="room-scroll-latest"
        />
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  frame: { flex: 1, minHeight: 0 },
  head: { paddingHorizontal: 12, paddingTop: 14 },
  row: { ...chatWidth, paddingHorizontal: 12, paddingBottom: 12 },
});
