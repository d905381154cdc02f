import { memo, type Ref, useCallback, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { chatWidth } from '@/chat/notices/chatWidth';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import type { ScrollPosition } from '@/platform/steadyScroll/types';
import { RoomHistoryLoadState } from './RoomHistoryLoadState';
import { type RoomMessageActions, RoomMessageRow } from './RoomMessageRow';
import { shouldShowRoomTimeSeparator } from './roomMessageTime';
import { TimeSeparator } from './TimeSeparator';
import { RoomTimeline, type RoomTimelineHandle } from './timeline/RoomTimeline';
import { useTranscript } from './useTranscript';

interface Props {
  /** In ascending sequence. */
  messages: readonly RoomMessage[];
  members: readonly RoomMember[];
  currentUserId: string | undefined;
  older: 'idle' | 'loading' | 'failed';
  loadOlder: () => void;
  /** Whether the person sees the list now. */
  active: boolean;
  /** Whether the list has all messages from before it was opened. */
  hasCaughtUp: boolean;
  /** Reports whether the person is at the newest end of the list, where the list opens. */
  onFollowing(follows: boolean): void;
  actions: RoomMessageActions;
  ref?: Ref<RoomTimelineHandle>;
}

/** Older messages are loaded when the top of the list is nearer than this part of the view's height. */
const OLDER_DISTANCE = 0.2;
/**
 * If the newest end is nearer than this, no older messages are loaded: the list has just opened or
 * is short.
 */
const OPENING_DISTANCE = 120;

/** The messages of a room, the newest at the bottom. */
export const RoomMessageList = memo(function RoomMessageList(props: Props) {
  const { messages, members, currentUserId, actions, loadOlder } = props;
  const [oldestLoaded] = messages;
  /**
   * The id of the oldest message when older ones were last requested. Prevents a second request for
   * the same page.
   */
  const askedAt = useRef<string>(null);

  function askForOlder({ fromEnd, fromStart, viewHeight }: ScrollPosition): void {
    if (fromStart > OLDER_DISTANCE * viewHeight || fromEnd < OPENING_DISTANCE) {
      askedAt.current = null;
    } else if (oldestLoaded && askedAt.current !== oldestLoaded.id) {
      askedAt.current = oldestLoaded.id;
      loadOlder();
    }
  }

  const { shown, authorOf, speakerOf } = useTranscript({
    messages,
    members,
    currentUserId,
    isWatched: props.active && props.hasCaughtUp,
  });
  const [oldest] = shown;
  /**
   * A message's time is drawn at the end of the row before it. If it were part of the message's own
   * row, loading older messages could change the height of that row.
   */
  const renderRow = useCallback(
    (message: RoomMessage, newer: RoomMessage | undefined) => (
      <>
        <RoomMessageRow
          message={message}
          member={authorOf(message)}
          currentUserId={currentUserId}
          actions={actions}
        />
        <View style={styles.gap}>
          {newer && shouldShowRoomTimeSeparator(newer.createdAt, message.createdAt) && (
            <TimeSeparator ts={Date.parse(newer.createdAt)} />
          )}
        </View>
      </>
    ),
    [authorOf, currentUserId, actions],
  );

  return (
    <RoomTimeline
      ref={props.ref}
      messages={shown}
      renderRow={renderRow}
      speakerOf={speakerOf}
      header={
        <>
          <RoomHistoryLoadState state={props.older} retry={loadOlder} />
          {oldest && shouldShowRoomTimeSeparator(oldest.createdAt) && (
            <TimeSeparator ts={Date.parse(oldest.createdAt)} />
          )}
        </>
      }
      footer={<View style={styles.end} />}
      active={props.active}
      onPosition={askForOlder}
      onFollowing={props.onFollowing}
      onDrag={actions.onPressMessage}
      rowStyle={chatWidth}
      testID="room-messages"
    />
  );
});

const styles = StyleSheet.create({
  gap: { minHeight: 8 },
  end: { height: 6 },
});
