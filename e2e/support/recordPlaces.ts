import type { Frame } from 'playwright-core';

/** Where each thing with a name stood on the screen, as it was painted at that time. */
interface Painted {
  time: number;
  tops: Record<string, number>;
}

/**
 * Notes in every animation frame where the headings and the titles of folds stand on the screen. The
 * places are those of the painted frame, after all that the page corrects before it is painted. It
 * runs in the page.
 */
export function notePlaces(): Painted[] {
  const painted: Painted[] = [];
  const nameOf = (element: Element) => {
    const { toolMessageId, detailKey } = (element.parentElement as HTMLElement).dataset;
    return (toolMessageId ?? detailKey ?? element.textContent) as string;
  };
  const next = () => {
    // An observer tells at once where its elements are, and at the very end of the frame.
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

/** What has moved from one frame to the next, and by how much each time. */
export function movementsIn(frames: Painted[]): string[] {
  const moved: string[] = [];
  const places: Painted['tops'] = {};
  for (const { tops } of frames.toSorted((a, b) => a.time - b.time)) {
    for (const [name, top] of Object.entries(tops)) {
      const distance = top - (places[name] ?? top);
      // The browser reports its own offsets in parts of a pixel, and paints them in whole ones.
      if (Math.abs(distance) >= 0.5) moved.push(`${name}: ${distance}`);
      else if (name in places) continue;
      places[name] = top;
    }
  }
  return moved;
}

export async function recordPlaces(chat: Frame) {
  const frames = await chat.evaluateHandle(notePlaces);
  return {
    /** What has moved since the last call. */
    movements: async () =>
      movementsIn(
        await frames.evaluate((painted) =>
          painted.sort((a, b) => a.time - b.time).splice(0, painted.length - 1),
        ),
      ),
  };
}
