import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';

export type MachinePresentationState = 'unknown' | 'online' | 'reconnecting' | 'offline';

export type RelayPhase = RelayConnectivitySnapshot['phase'] | null | undefined;

/** A machine that goes offline is shown as reconnecting for this long, because most come back sooner. */
export const MACHINE_RECONNECTING_DELAY_MS = 8000;

/** How a screen has last seen a machine, and since when the machine has been offline. */
export interface MachineSighting {
  /** Null if the machine is not known. */
  machineOnline: boolean | null;
  /** Epoch milliseconds. Null if the machine is online, or was offline when first seen. */
  offlineObservedAt: number | null;
}

/** Returns `last` itself if nothing has changed. */
export function updateSighting(
  last: MachineSighting | undefined,
  machineOnline: boolean | null,
  now: number,
): MachineSighting {
  if (last?.machineOnline === machineOnline) return last;
  return { machineOnline, offlineObservedAt: last && machineOnline === false ? now : null };
}

/** When the state "reconnecting" ends, or null if the machine is not in this state. */
export function reconnectingEndsAt(sighting: MachineSighting, now: number): number | null {
  if (sighting.offlineObservedAt === null) return null;
  const end = sighting.offlineObservedAt + MACHINE_RECONNECTING_DELAY_MS;
  // 10 ms after the end, so that a redraw at this time no longer shows the state.
  return end > now ? end + 10 : null;
}

export function resolveMachinePresentationState(
  seen: MachineSighting & { relayPhase: RelayPhase; now: number },
): MachinePresentationState {
  if (seen.relayPhase !== 'connected' || seen.machineOnline === null) return 'unknown';
  if (seen.machineOnline) return 'online';
  return reconnectingEndsAt(seen, seen.now) === null ? 'offline' : 'reconnecting';
}

/** Label and colour of each state. If the owner has paused the machine, only "paused" is shown. */
export const machineStates = {
  paused: { label: 'machine_paused', tone: 'warning' },
  online: { label: 'machine_online', tone: 'success' },
  offline: { label: 'machine_offline', tone: 'tertiary' },
  reconnecting: { label: 'machine_reconnecting', tone: 'tertiary' },
  unknown: { label: 'unknown', tone: 'tertiary' },
} as const satisfies Record<MachinePresentationState | 'paused', object>;

/** The key of the text beside a machine's name, if there is any. */
export const machineStatusKey = (state: MachinePresentationState) =>
  state === 'offline' || state === 'reconnecting' ? machineStates[state].label : null;
