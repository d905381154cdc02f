import {
  memo,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import type { RoomMessage } from '@/model/room/room';
import { partName } from '@/platform/screenReader';
import { SteadyScroll } from '@/platform/steadyScroll';
import type {
  ScrollPosition,
  SteadyScrollHandle,
  SteadyScrollListener,
} from '@/platform/steadyScroll/types';
import { useLatest } from '@/ui/useLatest';
import { createListFollower } from './listFollower';
import {
  heightBetween,
  RowHeights,
  type RowSpan,
  rowsFromEnd,
  rowsWithin,
  withSingleRow,
} from './timelineRows';

export interface RoomTimelineHandle {
  /** The person has begun to write, or has sent something. */
  toLatest(options: { animated: boolean }): void;
}

interface Props {
  /** The oldest first. */
  messages: readonly RoomMessage[];
  renderRow(message: RoomMessage, newer: RoomMessage | undefined): ReactNode;
  /** Whose a message is, for a screen reader. */
  speakerOf(message: RoomMessage): string | undefined;
  /** Above the oldest message. */
  header: ReactNode;
  /** Below the newest one. */
  footer?: ReactNode;
  /** Where the list opens: so many pixels above its end. */
  opensAt?: number;
  /** Whether the person sees the list now. */
  active: boolean;
  /** Also where the content has moved and not the person. */
  onPosition?(position: ScrollPosition): void;
  /** Whether the person is reading along at the end. Until told otherwise, they are. */
  onFollowing?(follows: boolean): void;
  onDrag?(): void;
  /** So few rows are all drawn, and the browser's own search finds them. */
  wholeUpTo?: number;
  ref?: Ref<RoomTimelineHandle>;
  rowStyle?: StyleProp<ViewStyle>;
  testID: string;
}

/** Rows are drawn so many views beyond the one in sight, and more once only `SPARE` are left. */
const DRAWN = 2;
const SPARE = 1;
/** The view counts as so high until it has been measured. */
const USUAL_VIEW = 800;

/**
 * The messages of a room above one another, the newest at the foot. Only those near the view are
 * drawn; the header and the footer grow by the height of the others.
 */
export function RoomTimeline(props: Props) {
  const { messages, renderRow, opensAt = 0, wholeUpTo = 0 } = props;
  const scroll = useRef<SteadyScrollHandle>(null);
  const [heights] = useState(() => new RowHeights());
  const latest = useLatest(props);
  const [follower] = useState(() =>
    createListFollower(
      {
        toEnd: (how) => scroll.current?.toEnd(how),
        isActive: () => latest().active,
        onFollowing: (follows) => latest().onFollowing?.(follows),
      },
      opensAt,
    ),
  );
  useEffect(() => follower.stop, [follower]);

  const count = messages.length;
  const heightOf = (index: number): number => {
    const message = messages[index];
    return message ? heights.of(message) : 0;
  };
  const idsOf = ({ from, to }: RowSpan) => [messages[from]?.id, messages[to - 1]?.id] as const;

  // Rows are remembered by their ids, since the list grows at both ends.
  const [drawn, setDrawn] = useState(() =>
    idsOf(rowsFromEnd(heightOf, count, opensAt + (1 + SPARE) * USUAL_VIEW)),
  );
  const indexes = useMemo(
    () => new Map(messages.map(({ id }, index) => [id as string | undefined, index])),
    [messages],
  );
  const [first, last] = drawn.map((id) => indexes.get(id));
  const span =
    first === undefined || last === undefined
      ? rowsFromEnd(heightOf, count, (1 + SPARE) * USUAL_VIEW)
      : { from: first, to: last + 1 };

  /**
   * The row in which the reader has put the cursor. It stays drawn however far they scroll: a click with
   * Shift marks the text from there.
   */
  const [anchor, setAnchor] = useState<string>();
  const [upper, lower = upper] = withSingleRow(span, indexes.get(anchor));

  /** The row at the top of the view, and how far the view begins below its top. */
  const place = useRef<{ id: string | undefined; within: number }>(null);
  const viewHeight = useRef(USUAL_VIEW);
  const hasMarkedText = useRef(false);
  const drawsAll = useRef(false);

  function notePlace(position: ScrollPosition): void {
    viewHeight.current = position.viewHeight;
    const top =
      heightBetween(heightOf, { from: 0, to: count }) - position.fromEnd - position.viewHeight;
    const { from } = rowsWithin(heightOf, count, { top, bottom: top });
    const within = top - heightBetween(heightOf, { from: 0, to: from });
    place.current = { id: messages[from]?.id, within };
  }

  /** Draws more rows where the view will soon lack some. */
  function draw(): void {
    if (drawsAll.current) return;
    const total = heightBetween(heightOf, { from: 0, to: count });
    const index = indexes.get(place.current?.id);
    const top =
      follower.isPinned() || index === undefined || !place.current
        ? total - viewHeight.current
        : heightBetween(heightOf, { from: 0, to: index }) + place.current.within;
    const reach = (views: number) =>
      count <= wholeUpTo
        ? { from: 0, to: count }
        : rowsWithin(heightOf, count, {
            top: top - views * viewHeight.current,
            bottom: top + (1 + views) * viewHeight.current,
          });
    const needed = reach(SPARE);
    const hasMarkedGap = hasMarkedText.current && upper !== lower;
    if (needed.from >= span.from && needed.to <= span.to && !hasMarkedGap) return;
    const next = reach(DRAWN);
    // Text is marked no longer once its row is gone.
    if (hasMarkedText.current) {
      next.from = Math.min(next.from, upper.from);
      next.to = Math.max(next.to, lower.to);
    }
    setDrawn(idsOf(next));
  }

  /** Draws every row until the next frame, to be copied. */
  function drawAll(): void {
    drawsAll.current = true;
    setDrawn(idsOf({ from: 0, to: count }));
    requestAnimationFrame(() => {
      drawsAll.current = false;
      setDrawn(drawn);
    });
  }

  const newest = messages.at(-1)?.id;
  const seenNewest = useRef(newest);
  const own = useLatest({ notePlace, draw, drawAll, newest });
  const [listener] = useState(
    (): SteadyScrollListener => ({
      ...follower,
      onScroll(position, byReader) {
        follower.onScroll(position, byReader);
        own().notePlace(position);
        own().draw();
        latest().onPosition?.(position);
      },
      onResize(position) {
        const hasNews = own().newest !== seenNewest.current;
        seenNewest.current = own().newest;
        viewHeight.current = position.viewHeight;
        follower.onResize(position, hasNews);
        own().draw();
        latest().onPosition?.(position);
      },
      onSelect(selected) {
        hasMarkedText.current = selected;
        follower.onSelect(selected);
        own().draw();
      },
      onAnchor: setAnchor,
      onCopyBeyond: () => own().drawAll(),
    }),
  );
  useLayoutEffect(() => {
    heights.learn();
    draw();
  });
  useImperativeHandle(props.ref, () => ({ toLatest: follower.toLatest }), [follower]);

  /** In place of rows that are not drawn. */
  const gap = (from: number, to: number) => (
    <View key="gap" style={{ height: heightBetween(heightOf, { from, to }) }} />
  );
  const rows = ({ from, to }: RowSpan) =>
    messages
      .slice(from, to)
      .map((message, index) => (
        <Row
          key={message.id}
          message={message}
          newer={messages[from + index + 1]}
          renderRow={renderRow}
          speaker={props.speakerOf(message)}
          heights={heights}
          style={props.rowStyle}
        />
      ));

  return (
    <SteadyScroll
      ref={scroll}
      listener={listener}
      opensAt={opensAt}
      onDrag={props.onDrag}
      header={
        <>
          {props.header}
          {gap(0, upper.from)}
        </>
      }
      footer={
        <>
          {gap(lower.to, count)}
          {props.footer}
        </>
      }
      testID={props.testID}
    >
      {upper === lower ? rows(span) : [...rows(upper), gap(upper.to, lower.from), ...rows(lower)]}
    </SteadyScroll>
  );
}

interface RowProps extends Pick<Props, 'renderRow'> {
  speaker: string | undefined;
  message: RoomMessage;
  newer: RoomMessage | undefined;
  heights: RowHeights;
  style: StyleProp<ViewStyle>;
}

const Row = memo(function Row(props: RowProps) {
  const { message, newer, renderRow, speaker, heights, style } = props;
  const view = useRef<View>(null);
  const measure = () => {
    const box = view.current as unknown as Element | null;
    const height = box?.getBoundingClientRect().height;
    if (height) heights.take(message, height);
  };
  useLayoutEffect(measure);
  return (
    // A picture that comes later makes the row higher.
    <View
      ref={view}
      id={message.id}
      collapsable={false}
      onLayout={measure}
      role="article"
      {...partName(speaker)}
      style={style}
    >
      {renderRow(message, newer)}
    </View>
  );
});
