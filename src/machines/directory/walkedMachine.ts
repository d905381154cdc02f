import { readFsListing } from '@/model/read/readFsListing';
import { askMachine } from '@/sync/account/askMachine';
import { observeMachine } from '@/sync/account/observeMachine';
import type { WalkedMachine } from './directoryWalk';

/** Reads a machine's folders over the relay. */
export const walkedMachine = (machineId: string): WalkedMachine => ({
  observe: () => observeMachine(machineId),
  async list(path) {
    const listing = readFsListing(await askMachine(machineId, 'fs.ls', { path }));
    if (!listing) throw new Error('invalid_directory_listing');
    return listing;
  },
});
