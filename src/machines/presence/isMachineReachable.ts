import type { Machine } from '@/model/machine/machine';

/** Whether the machine is online, and its owner has not paused the remote access. */
export const isMachineReachable = <M extends Pick<Machine, 'online' | 'remoteAccessDisabledAt'>>(
  machine: M | undefined,
): machine is M => !!machine?.online && !machine.remoteAccessDisabledAt;
