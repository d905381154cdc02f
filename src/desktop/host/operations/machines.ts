import type { Operation, Operations } from '@/desktop/host/operations/operation';
import { engineRuntime } from '@/sync/account/engineRuntime';
import {
  ACCOUNT_MACHINE_OPERATION_BY_METHOD,
  type AccountMachineRequestMethod,
} from '@/sync/account/machineRequestMethods';

/** They change nothing, so a lost connection costs no more than the answer under way. */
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
