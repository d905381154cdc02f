import { useCallback, useEffect, useState } from 'react';
import { hasActiveSchedule } from '@/model/session/schedule';
import { scheduleClient } from '@/schedules/scheduleClient';

/** Whether the session has tasks to look at. Where that cannot be asked, it may have some. */
export function useHasActiveSchedules(sessionId: string, enabled: boolean) {
  const [hasActiveSchedules, setHas] = useState(false);
  const [asked, setAsked] = useState(0);
  const refresh = useCallback(() => setAsked((count) => count + 1), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies(asked): asks again
  useEffect(() => {
    setHas(false);
    if (!enabled || !sessionId) return;
    let isWanted = true;
    scheduleClient
      .list({ sessionId })
      .then(hasActiveSchedule, () => true)
      .then((has) => isWanted && setHas(has));
    return () => {
      isWanted = false;
    };
  }, [sessionId, enabled, asked]);
  return { hasActiveSchedules, refresh };
}
