import { expect, test } from 'vitest';
import { snapVoiceChiefOverlayPosition } from './overlayGeometry';

test.each([
  [400, { x: 164, y: 300 }, { x: 18, y: 300 }],
  [400, { x: 165, y: -50 }, { x: 310, y: 18 }],
  [400, { x: 900, y: 900 }, { x: 310, y: 710 }],
  [100, { x: 90, y: 80 }, { x: 18, y: 80 }],
])('in a window %i wide, a bubble dropped at %j comes to rest at %j', (width, dropped, rest) => {
  expect(snapVoiceChiefOverlayPosition(dropped, { width, height: 800 })).toEqual(rest);
});
