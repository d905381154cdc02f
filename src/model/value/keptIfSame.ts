/** Gives `held` when `next` has the very same members, so that nothing is drawn again. */
export function keptIfSame<Value extends object>(held: Value | undefined, next: Value): Value {
  const names = Object.keys(next) as (keyof Value)[];
  const isSame =
    held !== undefined &&
    Object.keys(held).length === names.length &&
    names.every((name) => held[name] === next[name]);
  return isSame ? held : next;
}
