export interface Size {
  width: number;
  height: number;
}

interface PagePoint {
  pageX: number;
  pageY: number;
}

const LONGEST_TAP_MS = 350;
const FARTHEST_TAP = 8;

/** The size of a whole picture that is fitted into a box. */
export function fittedSize(box: Size, image: Size): Size {
  const scale = Math.min(box.width / image.width, box.height / image.height);
  return { width: image.width * scale, height: image.height * scale };
}

/** Whether a point of the box is beside the picture that is fitted into its middle. */
export function isImageBackdrop({ x, y }: { x: number; y: number }, box: Size, image: Size) {
  const sides = [box.width, box.height, image.width, image.height];
  if (!sides.every((side) => Number.isFinite(side) && side > 0)) return false;
  const isWithin = ({ width, height }: Size) =>
    Math.abs(x - box.width / 2) <= width / 2 && Math.abs(y - box.height / 2) <= height / 2;
  return isWithin(box) && !isWithin(fittedSize(box, image));
}

/** Recognises a quick tap with one finger. A long press, a drag and a pinch don't count. */
export function createImageBackdropTap() {
  let pending: (PagePoint & { time: number }) | undefined;
  const isNear = (from: PagePoint, to: PagePoint) =>
    Math.hypot(to.pageX - from.pageX, to.pageY - from.pageY) <= FARTHEST_TAP;

  return {
    start({ pageX, pageY }: PagePoint, fingers: number, eligible: boolean, time = Date.now()) {
      pending = !pending && fingers === 1 && eligible ? { pageX, pageY, time } : undefined;
    },
    move(point: PagePoint, fingers: number) {
      if (pending && (fingers !== 1 || !isNear(pending, point))) pending = undefined;
    },
    /** Returns whether it was a tap. */
    end(point: PagePoint, fingersLeft: number, eligible: boolean, time = Date.now()): boolean {
      const begun = pending;
      pending = undefined;
      if (!begun || fingersLeft > 0 || !eligible) return false;
      return time - begun.time <= LONGEST_TAP_MS && isNear(begun, point);
    },
    cancel() {
      pending = undefined;
    },
  };
}
