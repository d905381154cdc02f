import { MachineError } from '../errors';
import type { Daemon } from './daemon';
import type { Caller } from './streams';

/** Returns the payload of the answer, or throws a `MachineError`. Each method has its own parameters. */
type Method = (params: never, daemon: Daemon, caller: Caller) => object | Promise<object>;

/** The methods of one topic, by the names that requests use. */
export type Methods = Record<string, Method>;

export interface SessionRequest {
  sessionId: string;
}

/** Returns the daemon's machine if the caller owns it, and throws for everybody else. */
export function ownedBy({ service: { machine } }: Daemon, { accountId }: Caller) {
  if (!machine.isOwner(accountId))
    throw new MachineError('Only the owner of the machine may do this');
  return machine;
}
