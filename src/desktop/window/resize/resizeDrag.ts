export interface ResizableEdge {
  width: number;
  minimum: number;
  maximum: number;
  /** The direction in which the edge moves when the pane widens; right by default. */
  grows?: 'right' | 'left';
  /** Shows a width during a drag. Null ends the preview. */
  onPreview(width: number | null): void;
  onCommit(width: number): void;
}

export type ResizeDrag = ReturnType<typeof startResizeDrag>;

const KEY_STEP = 10;

const within = ({ minimum, maximum }: ResizableEdge, width: number): number =>
  Math.max(minimum, Math.min(width, maximum));

type PointerAt = Pick<PointerEvent, 'pointerId' | 'clientX'>;

/** One drag. Only the pointer that started the drag moves the edge. */
export function startResizeDrag(edge: ResizableEdge, start: PointerAt) {
  let width = edge.width;
  return {
    move({ pointerId, clientX }: PointerAt): void {
      if (pointerId !== start.pointerId) return;
      const moved = clientX - start.clientX;
      width = within(edge, edge.width + (edge.grows === 'left' ? -moved : moved));
      edge.onPreview(width);
    },
    finish(): void {
      if (width !== edge.width) edge.onCommit(width);
      edge.onPreview(null);
    },
    cancel(): void {
      edge.onPreview(null);
    },
  };
}

/** The pane's width after a key press, or null if the key does not resize. */
export function resizedByKey(edge: ResizableEdge, key: string): number | null {
  const step = edge.grows === 'left' ? -KEY_STEP : KEY_STEP;
  switch (key) {
    case 'ArrowLeft':
      return within(edge, edge.width - step);
    case 'ArrowRight':
      return within(edge, edge.width + step);
    case 'Home':
      return edge.minimum;
    case 'End':
      return edge.maximum;
    default:
      return null;
  }
}
