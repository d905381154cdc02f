import type { MachineAutoUpgrade } from '@/model/machine/machine';
import { MachineError } from '../../errors';
import { type Methods, ownedBy } from '../method';

const majorOf = (version = '') => Number.parseInt(version, 10) || 0;

/** Requests that only the machine's owner may make. */
export const upkeepMethods: Methods = {
  'upgrade.start': (request: { version: string; confirmedMajor: boolean }, daemon, caller) => {
    const { version, confirmedMajor } = request;
    const { cliVersion } = ownedBy(daemon, caller).record();
    if (daemon.updater.isRunning) throw new MachineError('An upgrade is already running');
    if (version === cliVersion) return { alreadyLatest: true, version };
    if (majorOf(version) > majorOf(cliVersion) && !confirmedMajor) {
      throw new MachineError('A major upgrade has to be confirmed');
    }
    daemon.updater.start(version);
    return {};
  },

  'upgrade.set-policy': ({ policy }: { policy: MachineAutoUpgrade }, daemon, caller) => {
    ownedBy(daemon, caller).change({ autoUpgrade: policy });
    return {};
  },

  'machine.remote-access.pause': (_request, daemon, caller) => {
    const machine = ownedBy(daemon, caller);
    const remoteAccessDisabledAt = new Date().toISOString();
    // The machine goes offline only after the answer has been sent.
    setImmediate(() => machine.change({ remoteAccessDisabledAt, online: false }));
    return { remoteAccessDisabledAt };
  },
};
