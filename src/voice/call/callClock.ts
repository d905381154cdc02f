export type CallClock = ReturnType<typeof createCallClock>;

/**
 * The timers of a call. Behind a locked screen, Android stops the app's own timers. Sound from the microphone
 * still arrives there, so `tick` has to be called with each piece of sound.
 */
export function createCallClock() {
  const alarms = new Set<{ at: number; ring(): void }>();
  return {
    /** Returns a function that cancels the timer. */
    after(ms: number, run: () => void): () => void {
      function cancel() {
        clearTimeout(timer);
        alarms.delete(alarm);
      }
      function ring() {
        cancel();
        run();
      }
      const alarm = { at: performance.now() + ms, ring };
      const timer = setTimeout(ring, ms);
      alarms.add(alarm);
      return cancel;
    },

    tick(): void {
      const now = performance.now();
      for (const alarm of alarms) if (alarm.at <= now) alarm.ring();
    },
  };
}
