/** Phones let an app run on for at least this long after it has left the screen. */
const LONGEST_DELAY_MS = 5000;

const underWay = new Set<Promise<void>>();
const nothing = () => {};

/**
 * For a request that a person presses right before the phone goes into the pocket, such as "Allow" or "Stop".
 * An app in the background normally closes its connection at once. While this work is under way, the connection
 * stays open, for up to 5 s.
 */
export function finishBeforeSleep<Result>(work: Promise<Result>): Promise<Result> {
  const ended = work.then(nothing, nothing);
  underWay.add(ended);
  void ended.then(() => underWay.delete(ended));
  return work;
}

/** Calls the function when no such work is under way any more, or after 5 s. If there is none, at once. */
export function whenUrgentWorkEnds(act: () => void): void {
  if (underWay.size === 0) {
    act();
    return;
  }
  const deadline = new Promise((resolve) => setTimeout(resolve, LONGEST_DELAY_MS));
  void Promise.race([Promise.all(underWay), deadline]).then(act);
}
