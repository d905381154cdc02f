export interface Position {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

/** The least distance between the bubble and an edge of the window. */
export const VOICE_CHIEF_OVERLAY_EDGE = 18;
export const VOICE_CHIEF_COLLAPSED_SIZE = 72;

const EDGE = VOICE_CHIEF_OVERLAY_EDGE;

const fitted = (side: number) => Math.min(VOICE_CHIEF_COLLAPSED_SIZE, Math.max(1, side - 2 * EDGE));
const within = (at: number, free: number) => Math.max(EDGE, Math.min(at, free - EDGE));

export const getVoiceChiefOverlaySize = (window: Size): Size => ({
  width: fitted(window.width),
  height: fitted(window.height),
});

export function clampVoiceChiefOverlayPosition({ x, y }: Position, window: Size): Position {
  const size = getVoiceChiefOverlaySize(window);
  return { x: within(x, window.width - size.width), y: within(y, window.height - size.height) };
}

export const getDefaultVoiceChiefOverlayPosition = (window: Size): Position =>
  clampVoiceChiefOverlayPosition({ x: window.width, y: 80 }, window);

/** The bubble comes to rest at the nearer side, or at the left if both are equally near. */
export function snapVoiceChiefOverlayPosition(position: Position, window: Size): Position {
  const { x, y } = clampVoiceChiefOverlayPosition(position, window);
  const isRight = x + getVoiceChiefOverlaySize(window).width / 2 > window.width / 2;
  return clampVoiceChiefOverlayPosition({ x: isRight ? window.width : 0, y }, window);
}
