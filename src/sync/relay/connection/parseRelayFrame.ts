import * as read from '@/model/read/fields';
import type { RelayEventFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import { isRecord } from '@/model/value/isRecord';

/** The frames that a relay client listens to. */
export type IncomingRelayFrame =
  | RelayResponseFrame
  | RelayEventFrame
  | { type: 'relay'; machineId: string; frame: RelayResponseFrame | RelayEventFrame | null };

const readResponse = read.record<RelayResponseFrame>({
  type: read.needed(read.oneOf('res')),
  id: read.id,
  // An answer that says neither yes nor no is no refusal: it counts as lost.
  ok: read.needed(read.flag),
  payload: (value) => value,
  error: read.text,
});

const readEvent = read.record<RelayEventFrame>({
  type: read.needed(read.oneOf('event')),
  event: read.id,
  payload: (value) => (isRecord(value) ? value : undefined),
  traceId: read.text,
});

function machineFrame(value: unknown): RelayResponseFrame | RelayEventFrame | null {
  // An error says no by itself.
  const frame = isRecord(value) && read.nonEmptyText(value.error) ? { ok: false, ...value } : value;
  return readResponse(frame) ?? readEvent(frame) ?? null;
}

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
