import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';

export type MachinePresentationState = 'unknown' | 'online' | 'reconnecting' | 'offline';

export type RelayPhase = RelayConnectivitySnapshot['phase'] | null | undefined;

/** A machine that has dropped is called offline only after this; most are back sooner. */
export const MACHINE_RECONNECTING_DELAY_MS = 8000;

/** What a screen remembers of one machine. */
export interface MachineSighting {
  /** Null: the machine is not known. */
  machineOnline: boolean | null;
  /** Epoch milliseconds; null for a machine that was offline when first seen. */
  offlineObservedAt: number | null;
}

/** The same sighting while nothing has changed. */
export function sightMachine(
  last: MachineSighting | undefined,
  machineOnline: boolean | null,
  now: number,
): MachineSighting {
  if (last?.machineOnline === machineOnline) return last;
  return { machineOnline, offlineObservedAt: last && machineOnline === false ? now : null };
}

/** When "reconnecting" has to be looked at again; null once there is nothing to wait for. */
export function reconnectingEndsAt(sighting: MachineSighting, now: number): number | null {
  if (sighting.offlineObservedAt === null) return null;
  const end = sighting.offlineObservedAt + MACHINE_RECONNECTING_DELAY_MS;
  return end > now ? end + 10 : null;
}

export function resolveMachinePresentationState(
  seen: MachineSighting & { relayPhase: RelayPhase; now: number },
): MachinePresentationState {
  if (seen.relayPhase !== 'connected' || seen.machineOnline === null) return 'unknown';
  if (seen.machineOnline) return 'online';
  return reconnectingEndsAt(seen, seen.now) === null ? 'offline' : 'reconnecting';
}

/** How a machine's state is called and coloured. That its owner has paused it is told before all else. */
export const machineStateLooks = {
  paused: { label: 'machine_paused', tone: 'warning' },
  online: { label: 'machine_online', tone: 'success' },
  offline: { label: 'machine_offline', tone: 'tertiary' },
  reconnecting: { label: 'machine_reconnecting', tone: 'tertiary' },
  unknown: { label: 'unknown', tone: 'tertiary' },
} as const satisfies Record<MachinePresentationState | 'paused', object>;

/** The key of the words that stand beside a machine's name, where there are any. */
export const machineStatusKey = (state: MachinePresentationState) =>
  state === 'offline' || state === 'reconnecting' ? machineStateLooks[state].label : null;
