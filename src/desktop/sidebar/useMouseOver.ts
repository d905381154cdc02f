import { useEffect, useRef, useState } from 'react';

/** A mouse that rests for longer may have been left there while the person does something else. */
const REST_MS = 10_000;

/** Returns whether the person moves the mouse over a view or scrolls there, and the view's listeners. */
export function useMouseOver() {
  const [isOver, setOver] = useState(false);
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(rest.current), []);
  const leave = () => {
    clearTimeout(rest.current);
    setOver(false);
  };
  const move = () => {
    clearTimeout(rest.current);
    rest.current = setTimeout(leave, REST_MS);
    setOver(true);
  };
  return [isOver, { onPointerMove: move, onWheel: move, onPointerLeave: leave }] as const;
}
