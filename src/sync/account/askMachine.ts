import { payloadOf } from '@/model/machine/machineAnswer';
import { accountRuntime, type MachineRequestOptions } from '@/sync/account/accountRuntime';
import type { AccountMachineRequestMethod } from '@/sync/account/machineRequestMethods';

export interface AskOptions extends MachineRequestOptions {
  /** The error's text if the machine refuses without giving one. */
  refusalText?: string;
}

/** Returns the payload of the machine's answer, unchecked. Fails if the machine refuses or doesn't answer. */
export async function askMachine(
  machineId: string,
  method: AccountMachineRequestMethod,
  params: Record<string, unknown>,
  { refusalText, ...options }: AskOptions = {},
): Promise<Record<string, unknown>> {
  const answer = await accountRuntime.requestMachine(machineId, method, params, options);
  return payloadOf(answer, refusalText);
}
