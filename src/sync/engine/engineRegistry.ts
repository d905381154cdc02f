import type { SyncEngine } from '@/sync/engine/syncEngine';

let registered: SyncEngine | null = null;

/** The engine of the current sign-in. It ends when the main screens go, so don't keep it. */
export function getSyncEngine(): SyncEngine | null {
  return registered;
}

export function setSyncEngine(engine: SyncEngine | null): void {
  registered = engine;
}
