import { startStopwatch } from '@/model/async/stopwatch';
import { accountRuntime } from '@/sync/account/accountRuntime';

/** An upgrade without progress for this long has ended, and its last report is lost. */
const LONGEST_SILENCE_MS = 600_000;
/** After the device has slept or was disconnected, reports that it has missed arrive within this time. */
const NEWS_AFTER_RETURN_MS = 120_000;
const CHECK_EVERY_MS = 5000;

/** Calls `onSilence` when the machine has reported no progress of its upgrade for `LONGEST_SILENCE_MS`. */
export function createSilenceWatch(onSilence: () => void) {
  let sinceProgress = startStopwatch();
  let sinceReturn = startStopwatch();
  let sinceCheck = startStopwatch();
  let timer: ReturnType<typeof setInterval> | undefined;

  function check(): void {
    // A timer that is this late stood still while the device slept.
    const hasSlept = sinceCheck() > 3 * CHECK_EVERY_MS;
    sinceCheck = startStopwatch();
    const isConnected = accountRuntime.getConnectivitySnapshot()?.phase === 'connected';
    if (hasSlept || !isConnected) sinceReturn = startStopwatch();
    if (sinceProgress() >= LONGEST_SILENCE_MS && sinceReturn() >= NEWS_AFTER_RETURN_MS) onSilence();
  }

  return {
    start(): void {
      sinceReturn = startStopwatch();
      sinceCheck = startStopwatch();
      timer = setInterval(check, CHECK_EVERY_MS);
    },
    /** `at`: when the progress was reported. If missing, it was reported just now. */
    noteProgress(at?: number): void {
      sinceProgress = startStopwatch(at);
    },
    stop: () => clearInterval(timer),
  };
}
