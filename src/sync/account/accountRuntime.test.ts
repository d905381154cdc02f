import { describe, expect, test } from 'vitest';
import type { MachineRead } from '@/sync/account/machineRequestMethods';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { machineId } = HOME;

async function signedIn() {
  const world = await startWorld({ manualClock: true });
  const { phone, control } = world;
  await phone.signIn();
  await phone.idle();
  control.clearRequests();
  return {
    ...world,
    runtime: phone.app.accountRuntime,
    stored: (id: string) => phone.app.db.getSessionSyncTarget(id),
    async launch() {
      const input = { machineId, agentType: 'codex', workDir: '/app' };
      const { machineAccountClient, useSessionsStore } = phone.app;
      const draft = await machineAccountClient.createSession({ ...input, sessionMode: 'standard' });
      useSessionsStore.getState().upsertSession(draft);
      return draft.id;
    },
  };
}

describe('a draft session', () => {
  test('is created at the service only when it is first needed, and only once', async () => {
    const { phone, control, runtime, launch, stored, asked } = await signedIn();
    const id = await launch();
    expect(id).toMatch(/^sess_[0-9a-f-]{36}$/);
    await runtime.updateSessionUserState(id, { manualUnread: true });
    await runtime.updateSessionUserState(id, { pinned: true, lastReadAt: '2100-01-01' });
    await runtime.markSessionRead(id);
    await phone.idle();
    expect(control.requests()).toEqual([]);
    const userState = { manualUnread: true, pinnedAt: expect.any(String), lastReadAt: null };
    expect(phone.listed).toMatchObject([{ id, localCreationState: 'draft', userState }]);

    await Promise.all([1, 2, 3].map(() => phone.app.ensureLocalSession(id)));
    await phone.idle();
    await phone.app.ensureLocalSession(id);
    expect(asked('POST *')).toEqual([`/sessions/local/${id}`]);
    expect(await stored(id)).toMatchObject({ localCreationState: 'created' });
    expect(phone.listed).toMatchObject([{ id }]);
  });

  test('is created only once, even if the answer was lost and the request is repeated', async () => {
    const { phone, control, launch, stored } = await signedIn();
    const id = await launch();
    control.next('POST /sessions/local/*', { type: 'loseAnswer' });
    await expect(phone.app.ensureLocalSession(id)).rejects.toThrow();
    await phone.idle();
    await phone.app.ensureLocalSession(id);
    expect(await stored(id)).toMatchObject({ localCreationState: 'created' });
    expect(phone.listed).toMatchObject([{ id }]);
  });

  test('stays pinned if it is pinned at any moment while the service creates it', async () => {
    const { phone, runtime, launch, stored } = await signedIn();
    for (let moment = 0; moment < 120; moment += 8) {
      const id = await launch();
      const answer = phone.hold('answer', `POST /sessions/local/${id}`);
      const promotion = phone.app.ensureLocalSession(id);
      await phone.idle();
      answer();
      for (let step = 0; step < moment; step++) await Promise.resolve();
      await Promise.all([runtime.updateSessionUserState(id, { pinned: true }), promotion]);
      const userState = { pinnedAt: expect.any(String) };
      expect(await stored(id)).toMatchObject({ localCreationState: 'created', userState });
    }
  });

  test('stays deleted if it is deleted while the service creates it', async () => {
    const { phone, runtime, launch, stored } = await signedIn();
    const id = await launch();
    const arrive = phone.hold('request', `POST /sessions/local/${id}`);
    const promotion = phone.app.ensureLocalSession(id);
    await phone.idle();
    await runtime.deleteSession(id);
    arrive();
    await expect(promotion).rejects.toThrow('Session was deleted');
    await phone.idle();
    expect(await stored(id)).toBeUndefined();
    expect(phone.listed).toEqual([]);
  });
});

test('renaming a draft session sends no request, and a late answer does not restore a deleted session', async () => {
  const { phone, control, runtime, launch, stored, asked, addSession } = await signedIn();
  const id = await launch();
  await runtime.renameSession(id, 'Plans');
  expect(control.requests()).toEqual([]);
  expect(await stored(id)).toMatchObject({ title: 'Plans', localCreationState: 'draft' });
  expect(phone.listed).toMatchObject([{ id, title: 'Plans' }]);

  addSession('s1');
  await phone.idle();
  const answer = phone.hold('answer', 'PATCH /sessions/s1');
  const renaming = runtime.renameSession('s1', 'Notes');
  await phone.idle();
  control.deleteSession('s1');
  await phone.idle();
  answer();
  await renaming;
  expect(asked('PATCH *')).toEqual(['/sessions/s1']);
  expect(phone.listed).toMatchObject([{ id }]);
});

test('a new name is kept if the answer is lost, but not if another title arrives during the request', async () => {
  const { phone, control, runtime, addSession } = await signedIn();
  addSession('s1');
  await phone.idle();
  control.next('PATCH /sessions/s1', { type: 'loseAnswer' });
  await runtime.renameSession('s1', 'Mine');
  expect(phone.listed).toMatchObject([{ title: 'Mine' }]);

  const answer = phone.hold('answer', 'PATCH /sessions/s1');
  const renaming = runtime.renameSession('s1', 'Mine, too');
  await phone.idle();
  control.changeSession('s1', { title: 'Theirs', titleRevision: 3 });
  await phone.idle();
  answer();
  await renaming;
  expect(phone.listed).toMatchObject([{ title: 'Theirs' }]);
});

test('offline, a draft session can be deleted, but not a session that the service knows', async () => {
  const { phone, runtime, launch, addSession, control, asked } = await signedIn();
  addSession('known');
  await phone.pass(1000);
  const draft = await launch();
  phone.setOnline(false);

  await runtime.deleteSession(draft);
  const deletion = { state: 'confirmed', nativeCleanupPolicy: 'none' };
  expect(await phone.app.db.getSessionDeletion(draft)).toMatchObject(deletion);
  await expect(runtime.deleteSession('known')).rejects.toThrow();
  expect(phone.listed).toMatchObject([{ id: 'known' }]);

  phone.setOnline(true);
  await runtime.deleteSession('known');
  expect(asked('DELETE *')).toEqual(['/sessions/known']);
  expect(control.requests('DELETE *')[0]?.body).toEqual({ nativeCleanupPolicy: 'auto' });
});

describe('machines', () => {
  test('a method that is not in the list is not sent; a refusal by the machine is returned as an answer', async () => {
    const { phone, control, runtime } = await signedIn();
    for (const method of ['session.history.sync', 'FS.LS', 'toString']) {
      await expect(runtime.requestMachine(machineId, method as MachineRead, {})).rejects.toThrow(
        'Machine request method is not allowed',
      );
    }
    await phone.idle();
    expect(control.requests()).toEqual([]);
    const answer = await runtime.requestMachine(machineId, 'fs.ls', { path: '/elsewhere' });
    expect(answer).toMatchObject({ ok: false, error: expect.any(String) });
  });

  test('a request waits for the connection, unless `waitUntilReady` is false', async () => {
    const { phone, control, runtime } = await signedIn();
    control.closeSockets(1006);
    await phone.idle();
    const list = (waitUntilReady?: boolean) =>
      runtime.requestMachine(machineId, 'fs.ls', { path: '~' }, { waitUntilReady });
    await expect(list(false)).rejects.toThrow('Not connected');
    const waiting = list();
    await phone.pass(2000);
    expect(await waiting).toMatchObject({ ok: true });
  });

  test('if an expired token cuts off the answer, only a repeatable request is sent again', async () => {
    const { phone, control, runtime } = await signedIn();
    control.next('fs.ls', { type: 'hang' });
    control.next('fs.ls', { type: 'hang' });
    const list = (repeatable: boolean) =>
      runtime.requestMachine(machineId, 'fs.ls', { path: '~' }, { repeatable });
    const answers = Promise.allSettled([list(true), list(false)]);
    await expect.poll(() => control.requests('fs.ls').length).toBe(2);
    control.expireAccessTokens();
    control.closeSockets(4001);
    await phone.pass(1000);
    expect(await answers).toMatchObject([
      { value: { ok: true } },
      { reason: { message: 'Client disconnected' } },
    ]);
  });

  test('an observation goes on after a renewed token, and ending it leaves those of other screens', async () => {
    const { phone, runtime } = await signedIn();
    // The sync itself observes all machines of the account. So the test uses a machine that is not in the
    // list.
    const isObserved = () => phone.app.getRelayManager()?.getClient('unlisted') !== null;
    expect(await runtime.observeMachine('unlisted')).toBe(true);
    await phone.signIn();
    await phone.idle();
    expect(isObserved()).toBe(true);

    const release = phone.app.subscribeToMachine('unlisted', { onState() {} });
    await runtime.unobserveMachine('unlisted');
    await runtime.unobserveMachine('unlisted');
    expect(isObserved()).toBe(true);
    release();
    expect(isObserved()).toBe(false);
  });
});

test('while nobody is signed in, calls fail with a reason', async () => {
  const { accountRuntime } = (await startWorld()).phone.app;
  await expect(accountRuntime.deleteProject('p')).rejects.toThrow('Account sync is unavailable');
  await expect(accountRuntime.requestMachine(machineId, 'fs.ls', {})).rejects.toThrow(
    'Machine is offline',
  );
  expect(accountRuntime.getConnectivitySnapshot()).toBeNull();
});
