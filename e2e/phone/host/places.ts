import type { Bundle } from './bundle';
import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

const NEAREST = 8;

/** The function or class that a developer has written, inside React's wrappers. */
function functionOf(type: Foreign): Foreign {
  let written = type;
  while (written && typeof written === 'object') written = written.type ?? written.render;
  return typeof written === 'function' ? written : undefined;
}

/** The app's own components around a view, as places in the sources, the nearest first. */
export function componentsAround({ instance }: ShadowNode, bundle: Bundle): string {
  const places = new Set<string>();
  for (let fiber = instance; fiber && places.size < NEAREST; fiber = fiber.return) {
    const written = functionOf(fiber.type);
    const place = written && bundle.sourceOfFunction(Function.prototype.toString.call(written));
    if (place?.startsWith('src/')) places.add(place);
  }
  return [...places].map((place) => `  in ${place}`).join('\n');
}
