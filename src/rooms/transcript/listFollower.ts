/** Nearer than this to the newest end, a reader counts as following the conversation. */
const FOLLOWING_DISTANCE = 120;
/** In heights of the view, from the oldest end. */
const OLDER_DISTANCE = 0.2;
/** In heights of the view. A longer way would pass rows that have never been measured. */
const LONGEST_GLIDE = 2;

/** Of a list whose newest end is at the bottom. */
export interface ListGeometry {
  offset: number;
  viewHeight: number;
  contentHeight: number;
}

export interface ListFollowerPorts {
  scrollToEnd(animated: boolean): void;
  loadOlder(): void;
  /** Whether the person sees the list now. */
  isActive(): boolean;
  /** The reader has left the newest end, or is back there. At first they are there. */
  onFollowing(follows: boolean): void;
}

export type ListFollower = ReturnType<typeof createListFollower>;

const distanceToEnd = ({ offset, viewHeight, contentHeight }: ListGeometry) =>
  contentHeight - viewHeight - offset;

/**
 * Keeps a list of messages at its newest end for as long as the reader stays there, and asks for
 * older ones at the other end.
 *
 *           the reader scrolls up            120 px
 *   pinned ───────────────────────▶ near ◀───────────▶ away
 *     ▲                              │                  │
 *     ├── a message, a lower view ───┘                  │
 *     └── the end is reached, `toLatest` ───────────────┘
 *
 * A pinned list is at its end or on the way there. Rows are measured as they come into view, so the
 * end moves, and the distance alone cannot tell a tall message from a reader who has left.
 */
export function createListFollower(ports: ListFollowerPorts) {
  let place: 'pinned' | 'near' | 'away' = 'pinned';
  let last: ListGeometry = { offset: 0, viewHeight: 0, contentHeight: 0 };
  /** As of the last scroll event; `last` also hears of sizes. */
  let lastScrolled = last;
  let glides = false;
  let hasAskedForOlder = false;

  function moveTo(next: typeof place): void {
    const wasAway = place === 'away';
    place = next;
    if (wasAway !== (next === 'away')) ports.onFollowing(wasAway);
  }

  function pin(animated: boolean): void {
    moveTo('pinned');
    glides = animated && ports.isActive() && distanceToEnd(last) < LONGEST_GLIDE * last.viewHeight;
    ports.scrollToEnd(glides);
  }

  return {
    scrolled(now: ListGeometry): void {
      const distance = distanceToEnd(now);
      // When rows are measured, the list moves itself to hold one of them in place.
      const wentUp =
        now.offset < lastScrolled.offset && now.contentHeight === lastScrolled.contentHeight;
      last = now;
      lastScrolled = now;
      if (distance <= 1) {
        moveTo('pinned');
        glides = false;
      } else if (wentUp || place !== 'pinned') {
        moveTo(distance < FOLLOWING_DISTANCE ? 'near' : 'away');
      }

      const wantsOlder = place === 'away' && now.offset <= OLDER_DISTANCE * now.viewHeight;
      if (wantsOlder && !hasAskedForOlder) ports.loadOlder();
      hasAskedForOlder = wantsOlder;
    },

    contentResized(contentHeight: number): void {
      last = { ...last, contentHeight };
      // The history was deleted: a list that cannot scroll would never report its end.
      if (contentHeight <= last.viewHeight) moveTo('pinned');
      if (place === 'pinned') ports.scrollToEnd(glides);
    },

    /** The keyboard has come or gone, or the composer has grown. */
    viewResized(viewHeight: number): void {
      if (viewHeight === last.viewHeight) return;
      // A drag sends the keyboard away, and must not be undone for that.
      const follows = viewHeight < last.viewHeight ? place !== 'away' : place === 'pinned';
      last = { ...last, viewHeight };
      if (follows) pin(false);
    },

    newerArrived(): void {
      if (place !== 'away') pin(true);
    },

    olderArrived(): void {
      hasAskedForOlder = false;
    },

    /** The person has begun to write, or has sent something. */
    toLatest(animated: boolean): void {
      if (ports.isActive()) pin(animated);
    },
  };
}
