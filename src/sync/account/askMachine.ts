import { payloadOf } from '@/model/machine/machineAnswer';
import { accountRuntime, type MachineRequestOptions } from '@/sync/account/accountRuntime';
import type { AccountMachineRequestMethod } from '@/sync/account/machineRequestMethods';

export interface AskOptions extends MachineRequestOptions {
  /** The failure's text where a refusal has none. */
  refusalText?: string;
}

/** The payload of a machine's answer, still to be read. Fails when none comes, or a refusal. */
export async function askMachine(
  machineId: string,
  method: AccountMachineRequestMethod,
  params: Record<string, unknown>,
  { refusalText, ...options }: AskOptions = {},
): Promise<Record<string, unknown>> {
  const answer = await accountRuntime.requestMachine(machineId, method, params, options);
  return payloadOf(answer, refusalText);
}
