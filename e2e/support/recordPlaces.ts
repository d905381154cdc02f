import type { Frame } from 'playwright-core';

/** The vertical positions of all visible headings and `summary` elements in one painted frame. */
interface Painted {
  time: number;
  tops: Record<string, number>;
}

/**
 * Records the positions of all headings and `summary` elements in every animation frame, as they are painted.
 * This function runs in the page.
 */
export function recordFrames(): Painted[] {
  const painted: Painted[] = [];
  const nameOf = (element: Element) => {
    const { toolMessageId, detailKey } = (element.parentElement as HTMLElement).dataset;
    return (toolMessageId ?? detailKey ?? element.textContent) as string;
  };
  const next = () => {
    // A new observer reports its elements at the very end of the frame, after the page has corrected its
    // scroll position.
    const observer = new IntersectionObserver((sightings) => {
      observer.disconnect();
      const inSight = sightings.filter(({ isIntersecting }) => isIntersecting);
      painted.push({
        time: sightings[0]?.time ?? 0,
        tops: Object.fromEntries(
          inSight.map(({ target, boundingClientRect: { top } }) => [nameOf(target), top]),
        ),
      });
    });
    for (const element of document.querySelectorAll('h2, summary')) observer.observe(element);
    requestAnimationFrame(next);
  };
  next();
  return painted;
}

/** The elements that have moved from one frame to the next, with each distance. */
export function movementsIn(frames: Painted[]): string[] {
  const moved: string[] = [];
  const places: Painted['tops'] = {};
  for (const { tops } of frames.toSorted((a, b) => a.time - b.time)) {
    for (const [name, top] of Object.entries(tops)) {
      const distance = top - (places[name] ?? top);
      // A movement of less than half a pixel isn't painted. `places` keeps the old position, so that several
      // such movements add up.
      if (Math.abs(distance) >= 0.5) moved.push(`${name}: ${distance}`);
      else if (name in places) continue;
      places[name] = top;
    }
  }
  return moved;
}

export async function recordPlaces(chat: Frame) {
  const frames = await chat.evaluateHandle(recordFrames);
  return {
    /**
     * The movements since the last call. The newest frame stays in the list, to be compared with the next
     * one.
     */
    movements: async () =>
      movementsIn(
        await frames.evaluate((painted) =>
          painted.sort((a, b) => a.time - b.time).splice(0, painted.length - 1),
        ),
      ),
  };
}
