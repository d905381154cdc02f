import { memo, type Ref, useCallback, useImperativeHandle, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { ScrollToLatestButton } from '@/chat/transcript/ScrollToLatestButton';
import { desktopShellWindowState } from '@/desktop/shell/windowState/windowState';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import type { RoomConversationState } from '@/rooms/conversation/roomConversationState';
import { RoomHistoryLoadState } from '@/rooms/transcript/RoomHistoryLoadState';
import { shouldShowRoomTimeSeparator } from '@/rooms/transcript/roomMessageTime';
import { isHiddenRoomSystemMessage } from '@/rooms/transcript/roomSystemMessage';
import { TimeSeparator } from '@/rooms/transcript/TimeSeparator';
import { LoadState } from '@/ui/status/LoadState';
import {
  type DesktopRoomMessageActions,
  DesktopRoomPublicMessage,
} from './DesktopRoomPublicMessage';
import {
  DesktopRoomMessageTimeline,
  type TimelineHandle,
} from './timeline/DesktopRoomMessageTimeline';
import { isDesktopRoomFollowingLatest, type TimelinePosition } from './timeline/timelineScroller';

interface Props
  extends Pick<
    RoomConversationState,
    'hasOlder' | 'loadingOlder' | 'olderLoadFailed' | 'members' | 'messages'
  > {
  accountId: string;
  roomId: string;
  /** Whether the person sees the list now. */
  presented: boolean;
  loadOlder(): void;
  actions: DesktopRoomMessageActions;
  /** Whether the person is reading along at the end. Until told otherwise, they are not. */
  onFollowing(following: boolean): void;
  ref?: Ref<TimelineHandle>;
}

/** Further from the oldest message than this, in pixels or in views, no older page is needed. */
const NEAR_START = 1600;
const NEAR_START_VIEWS = 4;

/** The messages of a room, which open where they were left. */
export const DesktopRoomPublicTimeline = memo(function DesktopRoomPublicTimeline(props: Props) {
  const { accountId, roomId, members, messages, actions, onFollowing } = props;
  const { t } = useTranslation();
  const [left] = useState(
    () =>
      desktopShellWindowState.getReadingPosition(accountId, { kind: 'room', id: roomId })
        ?.distanceFromBottom ?? 0,
  );
  const [following, setFollowing] = useState(isDesktopRoomFollowingLatest(left));
  const lastFromEnd = useRef(0);
  const timeline = useRef<TimelineHandle>(null);
  const toEnd = useCallback<TimelineHandle['toEnd']>((how) => timeline.current?.toEnd(how), []);
  useImperativeHandle(props.ref, () => ({ toEnd }), [toEnd]);

  function takePosition({ fromEnd, fromStart, viewHeight }: TimelinePosition): void {
    const { presented, hasOlder, loadingOlder, olderLoadFailed } = props;
    const goesBack = fromEnd > lastFromEnd.current || fromStart === 0;
    lastFromEnd.current = fromEnd;
    const isNear = fromStart < Math.max(NEAR_START, NEAR_START_VIEWS * viewHeight);
    if (presented && hasOlder && !loadingOlder && !olderLoadFailed && goesBack && isNear) {
      props.loadOlder();
    }
    const follows = isDesktopRoomFollowingLatest(fromEnd);
    setFollowing(follows);
    onFollowing(follows);
    if (!presented) return;
    desktopShellWindowState.setReadingPosition(
      accountId,
      { kind: 'room', id: roomId },
      { scrollTop: fromEnd, distanceFromBottom: fromEnd, savedAt: Date.now() },
    );
  }

  const shown = useMemo(
    () => messages.filter((message) => !isHiddenRoomSystemMessage(message)),
    [messages],
  );
  const membersById = useMemo(
    () => new Map(members.map((member): [string, RoomMember] => [member.id, member])),
    [members],
  );
  /** The time belongs to the row above it: no row may change its height when older ones come. */
  const renderRow = useCallback(
    (message: RoomMessage, newer: RoomMessage | undefined) => (
      <>
        <DesktopRoomPublicMessage
          message={message}
          member={membersById.get(message.author.membershipId)}
          currentUserId={accountId}
          actions={actions}
        />
        {newer && shouldShowRoomTimeSeparator(newer.createdAt, message.createdAt) && (
          <TimeSeparator ts={Date.parse(newer.createdAt)} />
        )}
      </>
    ),
    [membersById, accountId, actions],
  );

  const [oldest] = shown;
  if (!oldest) {
    return (
      <LoadState
        state="empty"
        icon="chatbubbles-outline"
        text={t('spaces_latest_message_empty')}
        style={{ flex: 1 }}
      />
    );
  }
  const olderFailed = props.hasOlder && props.olderLoadFailed;
  return (
    <View style={{ flex: 1, minHeight: 0 }}>
      <DesktopRoomMessageTimeline
        ref={timeline}
        messages={shown}
        renderRow={renderRow}
        header={
          <>
            <RoomHistoryLoadState
              state={props.loadingOlder ? 'loading' : olderFailed ? 'failed' : 'idle'}
              retry={props.loadOlder}
            />
            {shouldShowRoomTimeSeparator(oldest.createdAt) && (
              <TimeSeparator ts={Date.parse(oldest.createdAt)} />
            )}
          </>
        }
        initialOffset={left}
        onPosition={takePosition}
      />
      {!following && (
        <ScrollToLatestButton
          desktop
          onPress={() => toEnd({ animated: true })}
          testID="desktop-room-scroll-latest"
        />
      )}
    </View>
  );
});
