/*
 * Turns the table of machine request methods into commands that go to the machine through
 * `engineRuntime`, and adds two commands that start and stop observing a machine.
 */
import type { Operation, Operations } from '@/desktop/host/operations/operation';
import { engineRuntime } from '@/sync/account/engineRuntime';
import {
  ACCOUNT_MACHINE_OPERATION_BY_METHOD,
  type AccountMachineRequestMethod,
  isMachineRead,
} from '@/sync/account/machineRequestMethods';

const requestBy =
  (method: AccountMachineRequestMethod): Operation =>
  (
    machineId: string,
    params: Record<string, unknown>,
    connectTimeoutMs?: number,
    responseTimeoutMs?: number,
  ) => {
    // This `repeatable` depends on the method and is true only for reads. The literal passed to
    // `changeMachine` below is the same for all methods.
    const waits = { connectTimeoutMs, responseTimeoutMs, repeatable: isMachineRead(method) };
    // The window itself has the proof, and looks for the result of a change.
    return engineRuntime.changeMachine(
      (send) => send(machineId, method, params, waits),
      'repeatable',
    );
  };

const requests: Operations = Object.fromEntries(
  Object.entries(ACCOUNT_MACHINE_OPERATION_BY_METHOD).map(([method, operation]) => [
    operation,
    requestBy(method as AccountMachineRequestMethod),
  ]),
);

/**
 * The observe commands follow the spread, so they would replace a table entry of the same name.
 */
export const machineCommands: Operations = {
  ...requests,
  'machine.observe': (machineId: string) => engineRuntime.observeMachine(machineId),
  'machine.unobserve': (machineId: string) => engineRuntime.unobserveMachine(machineId),
};
