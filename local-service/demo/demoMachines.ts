import type { ServiceState } from '../state/state';
import { HOME_AGENTS } from './installedAgents';

const installer = (file: string, arch: string, megabytes: number, minimumSystem: string) => ({
  version: '1.0.0',
  url: `v1.0.0/${file}`,
  size: megabytes * 1024 * 1024,
  arch,
  status: 'stable',
  sha256: '0'.repeat(64),
  minimumSystem,
});

/**
 * Adds a computer that waits for its pairing, a newer version of the daemon, and two installers of the
 * desktop app.
 */
export function addDemoMachines({ unpaired, releases }: ServiceState): void {
  unpaired.set('vt-demo-pair-code', {
    id: 'machine_studio',
    name: 'Studio PC',
    os: 'Windows 11',
    ...HOME_AGENTS,
  });
  releases.cliVersion = '0.3.72';
  releases.manifest = {
    version: '1.0.0',
    platforms: {
      macos: installer('Vantorel.dmg', 'universal', 148, 'macOS 13'),
      windows: { ...installer('Vantorel.exe', 'x64', 96, 'Windows 10'), status: 'preview' },
    },
  };
}
