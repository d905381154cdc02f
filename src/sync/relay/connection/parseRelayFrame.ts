import * as read from '@/model/read/fields';
import type { RelayEventFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import { isRecord } from '@/model/value/isRecord';

/** The frames that a relay client can receive. */
export type IncomingRelayFrame =
  | RelayResponseFrame
  | RelayEventFrame
  | { type: 'relay'; machineId: string; frame: RelayResponseFrame | RelayEventFrame | null };

const readResponse = read.record<RelayResponseFrame>({
  type: read.needed(read.oneOf('res')),
  id: read.id,
  // Without a valid `ok`, nobody knows whether the machine has refused. So the answer is ignored, as if it were
  // lost.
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
  // If `ok` is missing but there is an error, the machine has refused.
  const frame = isRecord(value) && read.nonEmptyText(value.error) ? { ok: false, ...value } : value;
  return readResponse(frame) ?? readEvent(frame) ?? null;
}

/**
 * Returns null if the text is not a frame. If the text is a "relay" frame, but the frame inside is invalid,
 * only `frame` is null.
 */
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
