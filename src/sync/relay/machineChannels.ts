import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { callAll } from '@/sync/relay/callAll';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';

export type MachineEventHandler = (frame: RelayEventFrame) => void;
export type RelayStateListener = (state: RelayConnectionState) => void;

interface Channel {
  holds: number;
  handlers: Set<MachineEventHandler>;
  stateListeners: Set<RelayStateListener>;
}

/** Counts the holds of each machine, and keeps the listeners for its events and its state. */
export class MachineChannels {
  private readonly channels = new Map<string, Channel>();

  hold(machineId: string, handler?: MachineEventHandler): void {
    const channel = this.channel(machineId);
    channel.holds += 1;
    if (handler) channel.handlers.add(handler);
  }

  /** True when this was the last hold. All listeners of the machine are then removed too. */
  letGo(machineId: string, handler?: MachineEventHandler): boolean {
    const channel = this.channel(machineId);
    channel.holds -= 1;
    if (handler) channel.handlers.delete(handler);
    return channel.holds <= 0 && this.channels.delete(machineId);
  }

  /** The machines that somebody holds. */
  held(): string[] {
    return [...this.channels.keys()].filter((machineId) => this.isHeld(machineId));
  }

  isHeld(machineId: string): boolean {
    return (this.channels.get(machineId)?.holds ?? 0) > 0;
  }

  onState(machineId: string, listener: RelayStateListener): () => void {
    const { stateListeners } = this.channel(machineId);
    stateListeners.add(listener);
    return () => {
      stateListeners.delete(listener);
    };
  }

  tellState(machineId: string, state: RelayConnectionState): void {
    if (this.isHeld(machineId)) callAll(this.channel(machineId).stateListeners, state);
  }

  tellStateToAll(state: RelayConnectionState): void {
    for (const machineId of this.held()) this.tellState(machineId, state);
  }

  tellEvent(machineId: string, frame: RelayEventFrame): void {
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
    const channel: Channel = { holds: 0, handlers: new Set(), stateListeners: new Set() };
    this.channels.set(machineId, channel);
    return channel;
  }
}
