/**
 * Returns `held` if every member of `next` is identical (`===`) to the one in `held`. Components that get the
 * same object again don't redraw.
 */
export function keptIfSame<Value extends object>(held: Value | undefined, next: Value): Value {
  const names = Object.keys(next) as (keyof Value)[];
  const isSame =
    held !== undefined &&
    Object.keys(held).length === names.length &&
    names.every((name) => held[name] === next[name]);
  return isSame ? held : next;
}
