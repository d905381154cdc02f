import { expect, test, vi } from 'vitest';
import { type ResizableEdge, resizedByKey, startResizeDrag } from './resizeDrag';

const edgeAt = (width: number, grows?: ResizableEdge['grows']) => ({
  width,
  grows,
  minimum: 220,
  maximum: 320,
  onPreview: vi.fn(),
  onCommit: vi.fn(),
});
const at = (clientX: number, pointerId = 1) => ({ clientX, pointerId });

test('a drag previews each width within the limits, and its end stores the last one', () => {
  const edge = edgeAt(280);
  const drag = startResizeDrag(edge, at(280));
  drag.move(at(300));
  drag.move(at(100, 2));
  drag.move(at(900));
  drag.finish();
  expect(edge.onPreview.mock.calls).toEqual([[300], [320], [null]]);
  expect(edge.onCommit.mock.calls).toEqual([[320]]);
});

test('a drag that ends where it began, or is cancelled, changes nothing', () => {
  const edge = edgeAt(280);
  const back = startResizeDrag(edge, at(280));
  back.move(at(290));
  back.move(at(280));
  back.finish();
  const cancelled = startResizeDrag(edge, at(280));
  cancelled.move(at(300));
  cancelled.cancel();
  expect(edge.onPreview).toHaveBeenLastCalledWith(null);
  expect(edge.onCommit).not.toHaveBeenCalled();
});

test('a pane on the right grows to the left', () => {
  const edge = edgeAt(280, 'left');
  startResizeDrag(edge, at(900)).move(at(880));
  expect(edge.onPreview).toHaveBeenCalledWith(300);
  expect(resizedByKey(edge, 'ArrowLeft')).toBe(290);
});

test.each([
  ['ArrowLeft', 225, 220],
  ['ArrowRight', 316, 320],
  ['Home', 300, 220],
  ['End', 300, 320],
  ['a', 300, null],
])('the key %s changes a width of %i to %s', (key, width, result) => {
  expect(resizedByKey(edgeAt(width), key)).toBe(result);
});
