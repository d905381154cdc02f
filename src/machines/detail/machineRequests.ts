import { describeFailure } from '@/i18n/describeFailure';
import {
  isRemoteAccessPauseUnsupported,
  parseRemoteAccessPauseAcknowledgement,
} from '@/machines/detail/remoteAccessPause';

/** Gives the payload of the machine's answer; fails on a refusal. */
export type AskMachineItself = (
  machineId: string,
  method: 'upgrade.set-policy' | 'machine.remote-access.pause',
  params: Record<string, unknown>,
  timeouts: { connectTimeoutMs: number; responseTimeoutMs: number },
) => Promise<Record<string, unknown>>;

/** The failure's own `text`, where it has one, says it better than the key. */
export interface MachineRequestFailure {
  key: 'machine_auto_upgrade_failed' | 'machine_pause_failed' | 'machine_pause_upgrade_required';
  text?: string;
}

/** The machine's own word for whether it updates itself. */
export const upgradePolicy = (isOn: boolean) => (isOn ? 'patch' : 'none');

export async function setUpgradePolicy(
  ask: AskMachineItself,
  machineId: string,
  isOn: boolean,
): Promise<MachineRequestFailure | null> {
  const timeouts = { connectTimeoutMs: 15_000, responseTimeoutMs: 30_000 };
  try {
    await ask(machineId, 'upgrade.set-policy', { policy: upgradePolicy(isOn) }, timeouts);
    return null;
  } catch (error) {
    return { key: 'machine_auto_upgrade_failed', text: describeFailure(error) };
  }
}

/** Gives since when the machine is paused. An answer that names no time has paused nothing. */
export async function pauseRemoteAccess(
  ask: AskMachineItself,
  machineId: string,
): Promise<{ pausedAt: string } | MachineRequestFailure> {
  const timeouts = { connectTimeoutMs: 15_000, responseTimeoutMs: 45_000 };
  try {
    const payload = await ask(machineId, 'machine.remote-access.pause', {}, timeouts);
    const pausedAt = parseRemoteAccessPauseAcknowledgement(payload);
    return pausedAt ? { pausedAt } : { key: 'machine_pause_failed' };
  } catch (error) {
    return isRemoteAccessPauseUnsupported(error)
      ? { key: 'machine_pause_upgrade_required' }
      : { key: 'machine_pause_failed', text: describeFailure(error) };
  }
}
