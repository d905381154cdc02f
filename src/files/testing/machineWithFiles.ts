import type { MachineSend } from '@/files/transfer/machineSend';
import type { AccountMachineRequestMethod } from '@/sync/account/machineRequestMethods';
import { startWorld } from '@/sync/testing/startWorld';
import { writeFiles } from '../../../local-service/demo/demoFiles';
import { HOME } from '../../../local-service/server';

/** A signed-in phone, and a machine whose home folder contains these files. */
export async function machineWithFiles(files: Record<string, Uint8Array | string> = {}) {
  const world = await startWorld({ manualClock: true });
  const { phone, service } = world;
  await writeFiles(service.folder, files);
  await phone.signIn();
  await phone.idle();
  const send: MachineSend = ({ method, params = {} }, waits) =>
    phone.app.accountRuntime.requestMachine(
      HOME.machineId,
      method as AccountMachineRequestMethod,
      params,
      { ...waits, waitUntilReady: false },
    );
  return { ...world, machineId: HOME.machineId, send };
}
