/** A request to a machine. The relay client sets `id` and `traceId` when it sends the frame. */
export interface RelayRequestFrame {
  type: 'req';
  method: string;
  params?: Record<string, unknown>;
  id?: string;
  traceId?: string;
}

/**
 * A machine's answer. With `ok` false the machine has refused the request; the relay itself has worked.
 */
export interface RelayResponseFrame {
  type: 'res';
  id: string;
  ok: boolean;
  payload?: unknown;
  error?: string;
}

/** An event of the service (top level) or of a machine (inside a routed frame); "tick" is the heartbeat. */
export interface RelayEventFrame {
  type: 'event';
  event: string;
  payload?: Record<string, unknown>;
  traceId?: string;
}

type RelayMachineFrame = RelayRequestFrame | RelayResponseFrame | RelayEventFrame;

/** Wraps one frame of one machine on the shared socket. */
interface RelayRoutedFrame {
  type: 'relay';
  machineId: string;
  frame: RelayMachineFrame;
}

/** Tells the service which machines this client follows. The service does not answer. */
export interface RelayControlFrame {
  type: 'relay.subscribe' | 'relay.unsubscribe';
  machineId: string;
}

/** One text message of the relay socket. */
export type RelayFrame = RelayMachineFrame | RelayRoutedFrame | RelayControlFrame;
