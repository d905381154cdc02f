import type { ScrollPosition } from '@/platform/steadyScroll/types';

/** Nearer than this to the newest end, a reader counts as following the conversation. */
const FOLLOWING_DISTANCE = 120;
/** A way of more views than this is jumped: it would pass rows that have never been drawn. */
const LONGEST_GLIDE = 2;
/** What arrives sooner after the last message is not glided to: the list would fall behind. */
const CALM_MS = 600;
/** So long after its last movement a wheel, or what a finger has thrown, counts as at rest. */
const SETTLED_MS = 160;

interface ListFollowerPorts {
  toEnd(options: { animated: boolean }): void;
  /** Whether the person sees the list now. */
  isActive(): boolean;
  /** The list has found its place: the reader is at the newest end, has left it, or is back there. */
  onFollowing(follows: boolean): void;
}

type Place = 'pinned' | 'near' | 'away';

const placeAt = ({ fromEnd }: ScrollPosition): Place =>
  fromEnd <= 1 ? 'pinned' : fromEnd < FOLLOWING_DISTANCE ? 'near' : 'away';

/**
 * Decides when a list of messages moves by itself: only to its newest end, and only for a reader who
 * is there.
 *
 *           the reader scrolls up            120 px
 *   pinned ───────────────────────▶ near ◀───────────▶ away
 *     ▲                              │                  │
 *     ├── a message, a lower view ───┘                  │
 *     └── the end is reached, `toLatest` ───────────────┘
 *
 * A pinned list is at its end or on the way there, so the distance alone cannot tell a tall message
 * from a reader who has left. While the reader has a hand on the list, or has marked text in it, it
 * moves for nothing.
 */
export function createListFollower(ports: ListFollowerPorts, opensAt = 0) {
  let place: Place = placeAt({ fromEnd: opensAt, fromStart: 0, viewHeight: 0 });
  let last: ScrollPosition = { fromEnd: opensAt, fromStart: 0, viewHeight: 0 };
  const holds = new Set<'touch' | 'motion' | 'selection'>();
  let settling: ReturnType<typeof setTimeout> | undefined;
  let hasMissed = false;
  let lastArrival = Number.NEGATIVE_INFINITY;
  let glides = false;
  let told: boolean | undefined;

  function moveTo(next: Place): void {
    place = next;
    const follows = next !== 'away';
    if (follows !== told) ports.onFollowing(follows);
    told = follows;
  }

  function pin(animated: boolean): void {
    hasMissed = false;
    moveTo('pinned');
    glides = animated && ports.isActive() && last.fromEnd < LONGEST_GLIDE * last.viewHeight;
    ports.toEnd({ animated: glides });
  }

  const isCalm = () => performance.now() - lastArrival > CALM_MS;

  function letGo(hold: 'touch' | 'motion' | 'selection'): void {
    if (!holds.delete(hold) || holds.size > 0) return;
    if (place === 'pinned' ? last.fromEnd > 1 : place === 'near' && hasMissed) pin(isCalm());
    hasMissed = false;
  }

  function moves(): void {
    holds.add('motion');
    clearTimeout(settling);
    settling = setTimeout(() => letGo('motion'), SETTLED_MS);
  }

  return {
    /** Whether the list is at its end, or on the way there. */
    isPinned: () => place === 'pinned' && holds.size === 0,

    onScroll(position: ScrollPosition, byReader: boolean): void {
      last = position;
      if (byReader) moves();
      if (byReader || (place !== 'pinned' && holds.size === 0)) moveTo(placeAt(position));
    },

    /** `hasNews`: a message has come below. */
    onResize(position: ScrollPosition, hasNews: boolean): void {
      const isLower = position.viewHeight < last.viewHeight;
      last = position;
      const glidesToNews = hasNews && isCalm();
      if (hasNews) lastArrival = performance.now();
      if (holds.size > 0) {
        hasMissed ||= hasNews;
        // A hand is soon gone. What comes meanwhile takes nobody further away than they went.
        moveTo(holds.has('selection') ? placeAt(position) : place);
      } else if (place === 'pinned') {
        if (position.fromEnd > 1) pin(hasNews ? glidesToNews : glides);
        else moveTo(place);
      } else if (place === 'near' && (hasNews || isLower)) pin(glidesToNews);
      else moveTo(placeAt(position));
    },

    onReach: moves,

    onTouch(rests: boolean): void {
      if (rests) holds.add('touch');
      else letGo('touch');
    },

    onSelect(selected: boolean): void {
      if (selected) holds.add('selection');
      else letGo('selection');
    },

    /** The person has begun to write, or has sent something. */
    toLatest({ animated }: { animated: boolean }): void {
      if (!ports.isActive()) return;
      holds.clear();
      pin(animated);
    },

    stop: () => clearTimeout(settling),
  };
}
