import { useState } from 'react';
import { useRedrawAt } from '@/ui/time/useRedrawAt';
import {
  type MachinePresentationState,
  type RelayPhase,
  reconnectingEndsAt,
  resolveMachinePresentationState,
  sightMachine,
} from './machinePresentation';

/** A list may reuse a row for another machine. With `machineId`, the state then starts anew. */
export function useMachinePresentationState(
  machineOnline: boolean | null | undefined,
  relayPhase: RelayPhase,
  machineId?: string,
): MachinePresentationState {
  const now = Date.now();
  const online = machineOnline ?? null;
  const [last, remember] = useState({ machineId, sighting: sightMachine(undefined, online, now) });
  const sighting = sightMachine(
    last.machineId === machineId ? last.sighting : undefined,
    online,
    now,
  );
  if (sighting !== last.sighting) remember({ machineId, sighting });
  useRedrawAt(reconnectingEndsAt(sighting, now));
  return resolveMachinePresentationState({ ...sighting, relayPhase, now });
}
