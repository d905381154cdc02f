import { useEffect, useEffectEvent, useRef } from 'react';

/** Calls `run` when the value has changed, but not for the first value. */
export function useOnChange(value: unknown, run: () => void): void {
  const seen = useRef(value);
  const onChange = useEffectEvent(run);
  useEffect(() => {
    if (Object.is(seen.current, value)) return;
    seen.current = value;
    onChange();
  }, [value]);
}
