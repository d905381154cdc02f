/** A request to a machine. The relay client sets `id` and `traceId` when it sends the frame. */
export interface RelayRequestFrame<Method extends string = string> {
  type: 'req';
  method: Method;
  params?: Record<string, unknown>;
  id?: string;
  traceId?: string;
}

/** A machine's answer to a request. If `ok` is false, the machine has refused the request. */
export interface RelayResponseFrame {
  type: 'res';
  id: string;
  ok: boolean;
  payload?: unknown;
  error?: string;
}

/**
 * An event of the service, or of a machine if it comes inside a `RelayRoutedFrame`. "tick" is the
 * heartbeat.
 */
export interface RelayEventFrame {
  type: 'event';
  event: string;
  payload?: Record<string, unknown>;
  traceId?: string;
}

type RelayMachineFrame = RelayRequestFrame | RelayResponseFrame | RelayEventFrame;

/** Wraps a frame from or to one machine, since all machines share one socket. */
interface RelayRoutedFrame {
  type: 'relay';
  machineId: string;
  frame: RelayMachineFrame;
}

/** Starts or stops the events of one machine. The service does not answer. */
export interface RelayControlFrame {
  type: 'relay.subscribe' | 'relay.unsubscribe';
  machineId: string;
}

/** One text message of the relay socket. */
export type RelayFrame = RelayMachineFrame | RelayRoutedFrame | RelayControlFrame;
