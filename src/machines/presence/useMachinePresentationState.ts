import { useState } from 'react';
import { useRedrawAt } from '@/ui/time/useRedrawAt';
import {
  type MachinePresentationState,
  type RelayPhase,
  reconnectingEndsAt,
  resolveMachinePresentationState,
  updateSighting,
} from './machinePresentation';

/** `machineId` is needed in lists, which reuse a row for another machine: the state then starts anew. */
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
