import type { FlashListRef, ListRenderItem } from '@shopify/flash-list';
import {
  memo,
  type Ref,
  useCallback,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react';
import { StyleSheet, View } from 'react-native';
import { chatWidth } from '@/chat/notices/chatWidth';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { LongList } from '@/ui/list/LongList';
import { useLatest } from '@/ui/useLatest';
import { createListFollower, type ListFollower } from './listFollower';
import { RoomHistoryLoadState } from './RoomHistoryLoadState';
import { type RoomMessageActions, RoomMessageRow } from './RoomMessageRow';
import { shouldShowRoomTimeSeparator } from './roomMessageTime';
import { isHiddenRoomSystemMessage } from './roomSystemMessage';
import { TimeSeparator } from './TimeSeparator';
import { useOlderRows } from './useOlderRows';

export type RoomMessageListHandle = Pick<ListFollower, 'newerArrived' | 'toLatest'>;

interface Props {
  /** In ascending sequence. */
  messages: readonly RoomMessage[];
  members: readonly RoomMember[];
  currentUserId: string | undefined;
  older: 'idle' | 'loading' | 'failed';
  loadOlder: () => void;
  /** Whether the person sees the list now. */
  active: boolean;
  /** Whether they read along at its newest end, as they do at first. */
  onFollowing(follows: boolean): void;
  actions: RoomMessageActions;
  ref?: Ref<RoomMessageListHandle>;
}

/** The list opens at the top of its last item. Were that a tall message, its end would not show. */
const END = 'end';
type Item = RoomMessage | typeof END;

const keyOf = (item: Item) => (item === END ? END : `message ${item.id}`);
const typeOf = (item: Item) => (item === END ? END : item.kind === 'system' ? 'notice' : 'speech');
const DRAW_DISTANCE = 400;
const FAR = 1_000_000;
const FROM_BOTTOM = { startRenderingFromBottom: true };

/**
 * The list holds the top of its first visible item in place. So a time belongs to the item above
 * it, and the oldest message's stands out of its row: an older page may take it away.
 */
function Gap({ leadingItem, trailingItem }: { leadingItem: RoomMessage; trailingItem: Item }) {
  if (trailingItem === END) return null;
  const { createdAt } = trailingItem;
  return (
    <View style={styles.gap}>
      {shouldShowRoomTimeSeparator(createdAt, leadingItem.createdAt) && (
        <TimeSeparator ts={Date.parse(createdAt)} />
      )}
    </View>
  );
}

/** The messages of a room, the newest at the bottom. */
export const RoomMessageList = memo(function RoomMessageList(props: Props) {
  const { messages, members, currentUserId, actions } = props;
  const list = useRef<FlashListRef<Item>>(null);
  const latest = useLatest(props);
  const [follower] = useState(() =>
    createListFollower({
      scrollToEnd: (animated) => list.current?.getNativeScrollRef()?.scrollToEnd({ animated }),
      loadOlder: () => latest().loadOlder(),
      isActive: () => latest().active,
      onFollowing: (follows) => latest().onFollowing(follows),
    }),
  );
  useImperativeHandle(props.ref, () => follower, [follower]);
  useEffect(() => latest().onFollowing(true), [latest]);

  const shown = useMemo(
    () => messages.filter((message) => !isHiddenRoomSystemMessage(message)),
    [messages],
  );
  const { measuredCount, onDrawn } = useOlderRows(list, shown);
  const items = useMemo(
    (): Item[] => (shown.length > 0 ? [...shown.slice(0, measuredCount ?? undefined), END] : []),
    [shown, measuredCount],
  );
  const [oldest] = shown;
  // biome-ignore lint/correctness/useExhaustiveDependencies(messages[0]?.id): a page has come
  useEffect(follower.olderArrived, [messages[0]?.id]);

  const membersById = useMemo(() => new Map(members.map((one) => [one.id, one])), [members]);
  const renderItem: ListRenderItem<Item> = useCallback(
    ({ item }) =>
      item === END ? (
        <View style={styles.end} />
      ) : (
        <View style={chatWidth}>
          {item === oldest && (
            <View style={styles.above}>
              <TimeSeparator ts={Date.parse(item.createdAt)} />
            </View>
          )}
          <RoomMessageRow
            message={item}
            member={membersById.get(item.author.membershipId)}
            currentUserId={currentUserId}
            actions={actions}
          />
        </View>
      ),
    [oldest, membersById, currentUserId, actions],
  );

  return (
    <View
      style={styles.frame}
      onLayout={({ nativeEvent }) => follower.viewResized(nativeEvent.layout.height)}
    >
      <LongList
        // Only a list that begins with its messages opens at the bottom.
        key={oldest ? 'messages' : 'empty'}
        ref={list}
        data={items}
        keyExtractor={keyOf}
        getItemType={typeOf}
        renderItem={renderItem}
        ItemSeparatorComponent={Gap}
        ListHeaderComponent={<RoomHistoryLoadState state={props.older} retry={props.loadOlder} />}
        ListHeaderComponentStyle={styles.head}
        // A browser scrolls no further than the list was high before it was measured.
        ListFooterComponent={measuredCount ? <View style={styles.reserve} /> : null}
        drawDistance={measuredCount ? FAR : DRAW_DISTANCE}
        onCommitLayoutEffect={onDrawn}
        maintainVisibleContentPosition={FROM_BOTTOM}
        onScroll={({ nativeEvent }) =>
          follower.scrolled({
            offset: nativeEvent.contentOffset.y,
            viewHeight: nativeEvent.layoutMeasurement.height,
            contentHeight: nativeEvent.contentSize.height,
          })
        }
        onContentSizeChange={(_, height) => follower.contentResized(height)}
        scrollEventThrottle={16}
        onScrollBeginDrag={actions.onPressMessage}
        keyboardShouldPersistTaps="handled"
        testID="room-messages"
      />
    </View>
  );
});

const styles = StyleSheet.create({
  frame: { flex: 1 },
  head: { paddingBottom: 36 },
  above: { position: 'absolute', left: 0, right: 0, bottom: '100%' },
  gap: { minHeight: 8 },
  reserve: { height: FAR },
  end: { height: 14 },
});
