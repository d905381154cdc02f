import type { Frame } from 'playwright-core';

/** Where each thing with a name stood on the screen, as it was painted. */
type Places = Record<string, number>;

/**
 * Notes in every animation frame where the headings and the titles of folds stand on the screen. The
 * places are those of the painted frame, after all that the page corrects before it is painted.
 */
export async function recordPlaces(chat: Frame) {
  const frames = await chat.evaluateHandle(() => {
    const painted: Places[] = [];
    const nameOf = (element: Element) => {
      const { toolMessageId, detailKey } = (element.parentElement as HTMLElement).dataset;
      return element.matches('summary') ? (toolMessageId ?? detailKey ?? '') : element.textContent;
    };
    const next = () => {
      // An observer tells at once where its elements are, and at the very end of the frame.
      const observer = new IntersectionObserver((sightings) => {
        observer.disconnect();
        const inSight = sightings.filter(({ isIntersecting }) => isIntersecting);
        painted.push(
          Object.fromEntries(
            inSight.map(({ target, boundingClientRect }) => [
              nameOf(target),
              boundingClientRect.top,
            ]),
          ),
        );
      });
      for (const element of document.querySelectorAll('h2, summary')) observer.observe(element);
      requestAnimationFrame(next);
    };
    next();
    return painted;
  });

  return {
    /** Everything that moved since the last call, with how far it did, and the number of frames. */
    async movements() {
      const all = await frames.evaluate((painted) => painted.splice(0, painted.length - 1));
      const moved = all.slice(1).flatMap((places, index) =>
        Object.entries(places).flatMap(([name, top]) => {
          const before = all[index]?.[name] ?? top;
          return top === before ? [] : [`frame ${index + 1}: ${name} by ${top - before}`];
        }),
      );
      return { moved, frames: all.length, named: Object.keys(all.at(-1) ?? {}).length };
    },
  };
}
