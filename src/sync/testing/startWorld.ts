import { onTestFinished, vi } from 'vitest';
import type { SessionPatch } from '@/model/session/session';
import { type PhoneOptions, TestPhone } from '@/sync/testing/testPhone';
import { HOME, startLocalService } from '../../../local-service/server';

/**
 * Starts a new service and a phone with the running app, on which nobody is signed in. Both end with the
 * test.
 */
export async function startWorld(options: PhoneOptions = {}) {
  const world = await openWorld(options);
  onTestFinished(world.close);
  return world;
}

export type World = Awaited<ReturnType<typeof openWorld>>;

/** Like `startWorld`, but the caller must call `close`. For tests that need several worlds in a row. */
export async function openWorld(options: PhoneOptions = {}) {
  const service = await startLocalService();
  const { control } = service;
  const phone = new TestPhone(service, options);
  await phone.launch();
  let lastMessageAt = Date.now() - 3_600_000;

  async function passWithMachines(seconds: number): Promise<void> {
    for (let passed = 0; passed < seconds; passed += 1) {
      await phone.pass(1000);
      await vi.waitUntil(() => !control.areMachinesBusy(), { interval: 1, timeout: 10_000 });
    }
  }

  return {
    service,
    control,
    phone,
    /** A session of the demo account with one message, so that lists can show it. */
    addSession: (id: string, fields: SessionPatch = {}) =>
      control.addSession({ ...HOME, workDir: 'project', id, title: id, ...fields }, [
        { id: `${id}_first`, role: 'user', ts: ++lastMessageAt, payload: `Hello, ${id}` },
      ]),
    /** The paths and queries of the HTTP requests with this name, as in `control.requests`. */
    asked: (name = 'GET *') => control.requests(name).map(({ url }) => url),
    /**
     * Lets this many seconds pass on the phone. Machines don't follow the phone's manual clock, so they finish their
     * work after each second. Otherwise the phone could give up before a machine has written a file.
     */
    passWithMachines,
    /**
     * Lets time pass until the work has ended. On a busy computer, a request may reach the phone's clock late, so no
     * fixed time is certainly enough.
     */
    async passUntilDone<Result>(work: Promise<Result>): Promise<Result> {
      let isDone = false;
      const end = () => {
        isDone = true;
      };
      work.then(end, end);
      while (!isDone) await passWithMachines(1);
      return work;
    },
    async close() {
      phone.close();
      await service.close();
    },
  };
}
