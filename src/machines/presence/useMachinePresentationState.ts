import { useState } from 'react';
import { useRedrawAt } from '@/ui/time/useRedrawAt';
import {
  type MachinePresentationState,
  type RelayPhase,
  reconnectingEndsAt,
  resolveMachinePresentationState,
  updateSighting,
} from './machinePresentation';

/**
 * Pass `machineId` in a list, because a list reuses its rows for other machines. The hook then forgets what it
 * has seen of the previous machine.
 */
export function useMachinePresentationState(
  machineOnline: boolean | null | undefined,
  relayPhase: RelayPhase,
  machineId?: string,
): MachinePresentationState {
  const now = Date.now();
  const online = machineOnline ?? null;
  const [last, remember] = useState({
    machineId,
    sighting: updateSighting(undefined, online, now),
  });
  const sighting = updateSighting(
    last.machineId === machineId ? last.sighting : undefined,
    online,
    now,
  );
  if (sighting !== last.sighting) remember({ machineId, sighting });
  useRedrawAt(reconnectingEndsAt(sighting, now));
  return resolveMachinePresentationState({ ...sighting, relayPhase, now });
}
