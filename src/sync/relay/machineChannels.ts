import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { callAll } from '@/sync/relay/callAll';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';

export type MachineEventHandler = (frame: RelayEventFrame) => void;
export type RelayStateListener = (state: RelayConnectionState) => void;

interface Channel {
  users: number;
  handlers: Set<MachineEventHandler>;
  stateListeners: Set<RelayStateListener>;
}

/**
 * Code that needs the connection to a machine _acquires_ the machine, and later _releases_ it. This class counts
 * the users of each machine, and keeps the listeners for the machine's events and connection state.
 */
export class MachineChannels {
  private readonly channels = new Map<string, Channel>();

  acquire(machineId: string, handler?: MachineEventHandler): void {
    const channel = this.channel(machineId);
    channel.users += 1;
    if (handler) channel.handlers.add(handler);
  }

  /** Returns true if nobody uses the machine any more. All its listeners are then removed too. */
  release(machineId: string, handler?: MachineEventHandler): boolean {
    const channel = this.channel(machineId);
    channel.users -= 1;
    if (handler) channel.handlers.delete(handler);
    return channel.users <= 0 && this.channels.delete(machineId);
  }

  /** The machines that somebody uses. */
  acquired(): string[] {
    return [...this.channels.keys()].filter((machineId) => this.isAcquired(machineId));
  }

  isAcquired(machineId: string): boolean {
    return (this.channels.get(machineId)?.users ?? 0) > 0;
  }

  onState(machineId: string, listener: RelayStateListener): () => void {
    const { stateListeners } = this.channel(machineId);
    stateListeners.add(listener);
    return () => {
      stateListeners.delete(listener);
    };
  }

  notifyState(machineId: string, state: RelayConnectionState): void {
    if (this.isAcquired(machineId)) callAll(this.channel(machineId).stateListeners, state);
  }

  notifyStateToAll(state: RelayConnectionState): void {
    for (const machineId of this.acquired()) this.notifyState(machineId, state);
  }

  notifyEvent(machineId: string, frame: RelayEventFrame): void {
    callAll(this.channels.get(machineId)?.handlers ?? [], frame);
  }

  clear(): void {
    for (const { handlers, stateListeners } of this.channels.values()) {
      handlers.clear();
      stateListeners.clear();
    }
    this.channels.clear();
  }

  private channel(machineId: string): Channel {
    const existing = this.channels.get(machineId);
    if (existing) return existing;
    const channel: Channel = { users: 0, handlers: new Set(), stateListeners: new Set() };
    this.channels.set(machineId, channel);
    return channel;
  }
}
