const LARGEST_ZOOM = 5;

/** A little over 1, so that a pinch which ends about where it began leaves no zoom. */
export const ZOOMED_ABOVE = 1.01;

export function withinZoom(scale: number): number {
  'worklet';
  return Math.min(LARGEST_ZOOM, Math.max(1, scale));
}

/** A picture moves along a side only as far as it sticks out of its box there. */
export function withinBox(shift: number, drawn: number, box: number): number {
  'worklet';
  const most = Math.max(0, (drawn - box) / 2);
  return Math.min(most, Math.max(-most, shift));
}

/** The shift that keeps what is under the fingers there. `focus` counts from the box's middle. */
export function shiftAfterZoom(shift: number, focus: number, growth: number): number {
  'worklet';
  return focus - (focus - shift) * growth;
}
