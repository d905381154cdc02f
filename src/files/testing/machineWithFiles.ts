/*
 * Starts a test world with a manual clock, fills the service's folder, signs the phone in and adds
 * access to the home machine.
 */
import { accessTo } from '@/sync/account/machineAccess';
import { startWorld } from '@/sync/testing/startWorld';
import { writeFiles } from '../../../local-service/demo/demoFiles';
import { HOME } from '../../../local-service/server';

/** A signed-in phone, and a machine whose home folder contains these files. */
export async function machineWithFiles(files: Record<string, Uint8Array | string> = {}) {
  const world = await startWorld({ manualClock: true });
  const { phone, service } = world;
  // Written before the sign-in, so that the files exist before the phone's first request.
  await writeFiles(service.folder, files);
  await phone.signIn();
  await phone.idle();
  const machine = accessTo(() => HOME.machineId, phone.app.accountRuntime, {
    waitUntilReady: false,
  });
  return { ...world, machineId: HOME.machineId, machine, send: machine.send };
}
