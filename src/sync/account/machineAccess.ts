import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import type { Change } from '@/service/change';
import type {
  AccountRuntime,
  MachineRequestOptions,
  RequestMachine,
} from '@/sync/account/accountRuntime';
import type {
  AccountMachineRequestMethod,
  MachineRead,
} from '@/sync/account/machineRequestMethods';
import type { MachineWaits } from '@/sync/relay/connection/sendAcrossRenewal';

/** Sends a request to one machine. Throws if there is no answer. */
export type MachineSend<Method extends string = MachineRead> = (
  frame: RelayRequestFrame<Method>,
  waits?: MachineWaits,
) => Promise<RelayResponseFrame>;

/** How a feature reaches one machine. */
export interface MachineAccess {
  /** Sends the requests that change nothing. */
  send: MachineSend;
  /** Sends the requests that change something. See `createChange`. */
  change: Change<MachineSend<AccountMachineRequestMethod>>;
}

/** `machineId` is called for each request, and throws if the machine may not be asked now. */
export function accessTo(
  machineId: () => string,
  { requestMachine, changeMachine }: Pick<AccountRuntime, 'requestMachine' | 'changeMachine'>,
  options?: MachineRequestOptions,
): MachineAccess {
  const sendBy =
    <Method extends string>(request: RequestMachine<Method>): MachineSend<Method> =>
    async ({ method, params = {} }, waits) =>
      request(machineId(), method, params, { ...options, ...waits });
  return {
    send: sendBy(requestMachine),
    change: (request, proof) => changeMachine((send) => request(sendBy(send)), proof),
  };
}
