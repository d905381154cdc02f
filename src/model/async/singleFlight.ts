/**
 * Makes a function that never runs twice at the same time. A call that comes during a run gets the result or
 * failure of that run. With `keyOf`, only calls with the same key share a run.
 */
export function singleFlight<Args extends unknown[], T>(
  run: (...args: Args) => T | Promise<T>,
  keyOf: (...args: Args) => unknown = () => undefined,
): (...args: Args) => Promise<T> {
  const flights = new Map<unknown, Promise<T>>();
  return (...args) => {
    const key = keyOf(...args);
    const running = flights.get(key);
    if (running) return running;
    const flight = new Promise<T>((resolve) => resolve(run(...args))).finally(() =>
      flights.delete(key),
    );
    flights.set(key, flight);
    return flight;
  };
}
