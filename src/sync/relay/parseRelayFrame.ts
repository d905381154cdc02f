import type { RelayEventFrame, RelayMachineFrame, RelayResponseFrame } from '@/model/relayFrame';

/** The frames that a relay client listens to. */
export type IncomingRelayFrame =
  | RelayResponseFrame
  | RelayEventFrame
  | { type: 'relay'; machineId: string; frame: RelayResponseFrame | RelayEventFrame | null };

/** Null for anything that is no frame. A routed frame keeps its place even if its content is none. */
export function parseRelayFrame(text: string): IncomingRelayFrame | null {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isRecord(value)) return null;
  if (value.type !== 'relay') return machineFrame(value);
  if (typeof value.machineId !== 'string') return null;
  return { type: 'relay', machineId: value.machineId, frame: machineFrame(value.frame) };
}

function machineFrame(value: unknown): RelayResponseFrame | RelayEventFrame | null {
  if (!isRecord(value)) return null;
  const frame = value as Partial<RelayMachineFrame>;
  if (frame.type === 'res' && typeof frame.id === 'string') return frame as RelayResponseFrame;
  if (frame.type !== 'event' || typeof frame.event !== 'string') return null;
  const { payload, ...event } = frame as RelayEventFrame;
  return isRecord(payload) ? { ...event, payload } : event;
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
