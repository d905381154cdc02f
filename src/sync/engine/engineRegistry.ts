import type { SyncEngine } from '@/sync/engine/syncEngine';

let registered: SyncEngine | null = null;

/** The engine of the current sign-in. It stops when the main screens close, so don't keep a reference. */
export function getSyncEngine(): SyncEngine | null {
  return registered;
}

export function setSyncEngine(engine: SyncEngine | null): void {
  registered = engine;
}
