import { payloadOf } from '@/model/machine/machineAnswer';
import type { Proof } from '@/service/change';
import { accountRuntime, type MachineRequestOptions } from '@/sync/account/accountRuntime';
import type { MachineChange, MachineRead } from '@/sync/account/machineRequestMethods';

type Payload = Record<string, unknown>;

export interface AskOptions extends MachineRequestOptions {
  /** The error's text if the machine refuses without giving one. */
  refusalText?: string;
}

/** Returns the payload of the machine's answer, unchecked. Fails if the machine refuses or doesn't answer. */
export async function askMachine(
  machineId: string,
  method: MachineRead,
  params: Payload,
  { refusalText, ...options }: AskOptions = {},
): Promise<Payload> {
  const answer = await accountRuntime.requestMachine(machineId, method, params, options);
  return payloadOf(answer, refusalText);
}

/**
 * Like `askMachine`, for a request that changes something. If the answer is lost, `proof` shows whether the change
 * was made. The payload is then empty.
 */
export async function tellMachine(
  machineId: string,
  method: MachineChange,
  params: Payload,
  proof: Proof<Payload>,
  { refusalText, ...options }: AskOptions = {},
): Promise<Payload> {
  const payload = await accountRuntime.changeMachine(
    async (send) => payloadOf(await send(machineId, method, params, options), refusalText),
    proof,
  );
  return payload ?? {};
}
