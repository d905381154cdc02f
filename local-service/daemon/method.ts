import { MachineError } from '../errors';
import type { Daemon } from './daemon';
import type { Caller } from './streams';

/** Gives the payload of the answer, or throws a `MachineError`. Each names its own parameters. */
type Method = (params: never, daemon: Daemon, caller: Caller) => object | Promise<object>;

/** The methods of one topic, by their names on the wire. */
export type Methods = Record<string, Method>;

export interface SessionRequest {
  sessionId: string;
}

/** The machine, for its owner; anybody else is refused. */
export function ownedBy({ service: { machine } }: Daemon, { accountId }: Caller) {
  if (!machine.isOwner(accountId))
    throw new MachineError('Only the owner of the machine may do this');
  return machine;
}
