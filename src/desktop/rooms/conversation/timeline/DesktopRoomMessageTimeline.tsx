import {
  type ReactNode,
  type Ref,
  useCallback,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { RoomMessage } from '@/model/room/room';
import { DESKTOP_CHAT_READABLE_WIDTH } from '@/ui/desktop/workspaceMetrics';
import { useLatest } from '@/ui/useLatest';
import { keepOneTabStop, stepBetweenRows } from './rowTabStop';
import { heightBetween, RowHeights, type RowSpan, rowsFromEnd, rowsWithin } from './timelineRows';
import { type TimelinePosition, TimelineScroller } from './timelineScroller';

export interface TimelineHandle {
  toEnd(options: { animated: boolean }): void;
}

interface Props {
  /** The oldest first. */
  messages: readonly RoomMessage[];
  renderRow(message: RoomMessage, newer: RoomMessage | undefined): ReactNode;
  /** Above the oldest message. */
  header: ReactNode;
  /** Where the list opens: so many pixels above its end. */
  initialOffset: number;
  /** At most once a frame; also where the content has moved and not the person. */
  onPosition(position: TimelinePosition): void;
  ref?: Ref<TimelineHandle>;
}

/** Rows are drawn this far beyond the view, and more are once fewer than `SPARE` pixels are left. */
const DRAWN = 1000;
const SPARE = 400;
/** Until the view has been measured. */
const USUAL_VIEW = 1000;

/**
 * Messages above one another, the newest at the foot. Only those near the view are in the document;
 * two empty blocks stand for the others.
 */
export function DesktopRoomMessageTimeline(props: Props) {
  const { messages, renderRow, header, initialOffset, onPosition, ref } = props;
  const view = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const scroller = useRef<TimelineScroller>(null);
  const [heights] = useState(() => new RowHeights());

  const count = messages.length;
  const heightOf = (index: number): number => {
    const message = messages[index];
    return message ? heights.of(message) : 0;
  };
  const idsOf = ({ from, to }: RowSpan) => [messages[from]?.id, messages[to - 1]?.id] as const;

  // By their ids, since the list grows at both ends.
  const [drawn, setDrawn] = useState(() =>
    idsOf(rowsFromEnd(heightOf, count, initialOffset + USUAL_VIEW + DRAWN)),
  );
  const indexes = useMemo(
    () => new Map(messages.map(({ id }, index) => [id as string | undefined, index])),
    [messages],
  );
  const [first, last] = drawn.map((id) => indexes.get(id));
  const span =
    first === undefined || last === undefined
      ? rowsFromEnd(heightOf, count, USUAL_VIEW + DRAWN)
      : { from: first, to: last + 1 };
  const above = heightBetween(heightOf, { from: 0, to: span.from });
  const below = heightBetween(heightOf, { from: span.to, to: count });

  /** Measures what is drawn, puts the list back into place, and sees what that place still lacks. */
  function settle(): void {
    const [frame, rows] = [view.current, list.current];
    // While another pane covers it, nothing has a height.
    if (!frame?.clientHeight || !rows) return;
    heights.take(
      messages
        .slice(span.from, span.to)
        .map((message, index) => [
          message,
          rows.children[index]?.getBoundingClientRect().height ?? 0,
        ]),
    );
    scroller.current?.keep();

    const top = frame.getBoundingClientRect().top - rows.getBoundingClientRect().top + above;
    const reach = (beyond: number) =>
      rowsWithin(heightOf, count, {
        top: top - beyond,
        bottom: top + frame.clientHeight + beyond,
      });
    const needed = reach(SPARE);
    if (needed.from < span.from || needed.to > span.to) setDrawn(idsOf(reach(DRAWN)));
  }
  const latest = useLatest({ settle, onPosition, initialOffset });

  useLayoutEffect(() => {
    const [frame, column] = [view.current, content.current];
    if (!frame || !column) return;
    const held = new TimelineScroller(
      frame,
      () => list.current?.children ?? [],
      latest().initialOffset,
    );
    scroller.current = held;
    let report = 0;
    function change(): void {
      latest().settle();
      report ||= requestAnimationFrame(() => {
        report = 0;
        if (frame?.clientHeight) latest().onPosition(held.position());
      });
    }
    const scrolled = () => {
      if (!frame.clientHeight) return;
      held.scrolled();
      change();
    };
    const rested = () => held.rested();
    const taken = () => held.taken();
    const resizes = new ResizeObserver(change);
    resizes.observe(frame);
    resizes.observe(column);
    frame.addEventListener('scroll', scrolled, { passive: true });
    frame.addEventListener('scrollend', rested);
    frame.addEventListener('wheel', taken, { passive: true });
    const pressed = ({ key }: KeyboardEvent) => {
      if (key === 'Tab') keepOneTabStop(frame, [...(list.current?.children ?? [])]);
    };
    document.addEventListener('keydown', pressed, { capture: true });
    column.addEventListener('keydown', stepBetweenRows);
    return () => {
      cancelAnimationFrame(report);
      resizes.disconnect();
      frame.removeEventListener('scroll', scrolled);
      frame.removeEventListener('scrollend', rested);
      frame.removeEventListener('wheel', taken);
      document.removeEventListener('keydown', pressed, { capture: true });
      column.removeEventListener('keydown', stepBetweenRows);
    };
  }, [latest]);
  // After each drawing, whatever it has changed.
  useLayoutEffect(() => latest().settle());

  const toEnd = useCallback<TimelineHandle['toEnd']>((how) => scroller.current?.toEnd(how), []);
  useImperativeHandle(ref, () => ({ toEnd }), [toEnd]);

  return (
    <div ref={view} style={styles.view} data-testid="desktop-room-public-messages">
      <div ref={content} style={styles.column}>
        {header}
        <div style={{ height: above }} />
        <div ref={list} role="feed">
          {messages.slice(span.from, span.to).map((message, index) => (
            <div key={message.id} role="article" data-id={message.id} style={styles.row}>
              {renderRow(message, messages[span.from + index + 1])}
            </div>
          ))}
        </div>
        <div style={{ height: below }} />
      </div>
    </div>
  );
}

const styles = {
  view: { flex: 1, minHeight: 0, overflowY: 'auto', overflowAnchor: 'none' },
  column: {
    minHeight: '100%',
    maxWidth: DESKTOP_CHAT_READABLE_WIDTH,
    margin: '0 auto',
    boxSizing: 'border-box',
    display: 'flex',
    flexDirection: 'column',
    justifyContent: 'flex-end',
  },
  row: { display: 'flex', flexDirection: 'column' },
} as const;
