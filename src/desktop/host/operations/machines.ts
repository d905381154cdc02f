import type { Operation, Operations } from '@/desktop/host/operations/operation';
import { engineRuntime } from '@/sync/account/engineRuntime';
import {
  ACCOUNT_MACHINE_OPERATION_BY_METHOD,
  type AccountMachineRequestMethod,
} from '@/sync/account/machineRequestMethods';

/** These requests only read. If a lost connection cuts off the answer, the request is sent once more. */
const READING: ReadonlySet<AccountMachineRequestMethod> = new Set([
  'fs.ls',
  'fs.read',
  'project.fs.list',
  'project.fs.read',
]);

const requestBy =
  (method: AccountMachineRequestMethod): Operation =>
  (
    machineId: string,
    params: Record<string, unknown>,
    connectTimeoutMs?: number,
    responseTimeoutMs?: number,
  ) =>
    engineRuntime.requestMachine(machineId, method, params, {
      connectTimeoutMs,
      responseTimeoutMs,
      repeatable: READING.has(method),
    });

const requests: Operations = Object.fromEntries(
  Object.entries(ACCOUNT_MACHINE_OPERATION_BY_METHOD).map(([method, operation]) => [
    operation,
    requestBy(method as AccountMachineRequestMethod),
  ]),
);

export const machineCommands: Operations = {
  ...requests,
  'machine.observe': (machineId: string) => engineRuntime.observeMachine(machineId),
  'machine.unobserve': (machineId: string) => engineRuntime.unobserveMachine(machineId),
};
