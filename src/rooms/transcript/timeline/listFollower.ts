import type { ScrollPosition } from '@/platform/steadyScroll/types';

/** A reader counts as following the conversation if the newest end is nearer than this. */
export const FOLLOWING_DISTANCE = 120;
/**
 * Scrolling is animated only if the distance is shorter than this many view heights. A longer
 * animation would pass rows that are not drawn yet.
 */
const LONGEST_GLIDE = 2;
/**
 * If a message arrives sooner than this after the previous one, the list jumps to its end without
 * an animation.
 */
const CALM_MS = 600;
/** The list counts as at rest when wheel and finger have not moved it for this long. */
const SETTLED_MS = 160;

interface ListFollowerPorts {
  toEnd(options: { animated: boolean }): void;
  isActive(): boolean;
  /**
   * Tells whether the reader is at or near the newest end. Called for the first position of the
   * list, and whenever the answer changes.
   */
  onFollowing(follows: boolean): void;
}

type Place = 'pinned' | 'near' | 'away';

const placeAt = ({ fromEnd }: ScrollPosition): Place =>
  fromEnd <= 1 ? 'pinned' : fromEnd < FOLLOWING_DISTANCE ? 'near' : 'away';

/**
 * Decides when a list of messages scrolls by itself. It only scrolls to its newest end, and only for a
 * reader who is there.
 *
 *           the reader scrolls up            120 px
 *   pinned ───────────────────────▶ near ◀───────────▶ away
 *     ▲                              │                  │
 *     ├── new message, smaller view ─┘                  │
 *     └── the end is reached, `toLatest` ───────────────┘
 *
 * "pinned": the list is at its end or scrolling there. After a tall message the end can be far away, so
 * the distance alone does not show whether the reader has left the end. During a touch, a scroll or a
 * selection of text (`blocks`), the list does not scroll by itself.
 */
export function createListFollower(ports: ListFollowerPorts, opensAt = 0) {
  let place: Place = placeAt({ fromEnd: opensAt, fromStart: 0, viewHeight: 0 });
  let last: ScrollPosition = { fromEnd: opensAt, fromStart: 0, viewHeight: 0 };
  const blocks = new Set<'touch' | 'motion' | 'selection'>();
  let settling: ReturnType<typeof setTimeout> | undefined;
  let hasMissed = false;
  let lastArrival = Number.NEGATIVE_INFINITY;
  let glides = false;
  let reported: boolean | undefined;

  function moveTo(next: Place): void {
    place = next;
    const follows = next !== 'away';
    if (follows !== reported) ports.onFollowing(follows);
    reported = follows;
  }

  function pin(animated: boolean): void {
    hasMissed = false;
    moveTo('pinned');
    glides = animated && ports.isActive() && last.fromEnd < LONGEST_GLIDE * last.viewHeight;
    ports.toEnd({ animated: glides });
  }

  const isCalm = () => performance.now() - lastArrival > CALM_MS;

  /**
   * When the last block ends, scrolls to the messages that have arrived meanwhile, if the reader is
   * still near the end.
   */
  function unblock(block: 'touch' | 'motion' | 'selection'): void {
    if (!blocks.delete(block) || blocks.size > 0) return;
    if (place === 'pinned' ? last.fromEnd > 1 : place === 'near' && hasMissed) pin(isCalm());
    hasMissed = false;
  }

  function onMotion(): void {
    blocks.add('motion');
    clearTimeout(settling);
    settling = setTimeout(() => unblock('motion'), SETTLED_MS);
  }

  return {
    /** Whether the list is at its end or scrolling there, and nothing in `blocks` stops it. */
    isPinned: () => place === 'pinned' && blocks.size === 0,

    onScroll(position: ScrollPosition, byReader: boolean): void {
      last = position;
      if (byReader) onMotion();
      if (byReader || (place !== 'pinned' && blocks.size === 0)) moveTo(placeAt(position));
    },

    /** `hasNews`: whether a message was added at the end. */
    onResize(position: ScrollPosition, hasNews: boolean): void {
      const isSmaller = position.viewHeight < last.viewHeight;
      last = position;
      const glidesToNews = hasNews && isCalm();
      if (hasNews) lastArrival = performance.now();
      if (blocks.size > 0) {
        hasMissed ||= hasNews;
        // New messages increase the distance to the end, although the reader has not moved. During
        // a touch or a scroll, the place therefore stays the same. A selection can last long, so
        // the new distance decides.
        moveTo(blocks.has('selection') ? placeAt(position) : place);
      } else if (place === 'pinned') {
        // If only the heights of rows have changed, the scrolling goes on as it began, with or
        // without an animation.
        if (position.fromEnd > 1) pin(hasNews ? glidesToNews : glides);
        else moveTo(place);
      } else if (place === 'near' && (hasNews || isSmaller)) pin(glidesToNews);
      else moveTo(placeAt(position));
    },

    onWheelOrKey: onMotion,

    onTouch(isTouching: boolean): void {
      if (isTouching) blocks.add('touch');
      else unblock('touch');
    },

    onSelect(selected: boolean): void {
      if (selected) blocks.add('selection');
      else unblock('selection');
    },

    /** Scrolls to the newest message. Call this when the person starts writing or sends a message. */
    toLatest({ animated }: { animated: boolean }): void {
      if (!ports.isActive()) return;
      blocks.clear();
      pin(animated);
    },

    stop: () => clearTimeout(settling),
  };
}
