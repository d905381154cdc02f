import { expect, onTestFinished, test, vi } from 'vitest';
import { started } from '@/agents/testing/agentFixtures';
import { hostWorld, ROOM } from '@/desktop/rooms/testing/hostWorld';
import { i18n } from '@/i18n/setup';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { drawnDialogs } from '@/platform/dialogs/drawnDialogs';
import { useAuthStore } from '@/service/sign-in/authStore';
import { serveAccountBy } from '@/sync/account/accountRuntime';
import { HOME } from '../../../../local-service/server';
import { createDesktopParticipation } from './desktopParticipation';

const RESTART = 'room.agent.restart-managed';

async function open() {
  const world = await hostWorld({ inRoom: ['a'] });
  const screen = { onBusy: vi.fn(), onRestarted: vi.fn(), onRemoved: vi.fn() };
  const accountId = HOME.userId;
  const target = { accountId, roomId: ROOM, agentIdentityId: 'a' };
  const panel = started(createDesktopParticipation(target, screen));
  onTestFinished(panel.focus());
  await panel.refresh();
  return {
    ...world,
    panel,
    screen,
    actions: panel.actions,
    session: () => panel.getState().data?.session.id,
    async perform(action: 'stop' | 'restart' | 'remove') {
      await panel.actions.ask(action);
      await panel.actions.confirm();
    },
  };
}

test('if a restart gets no answer, every other action is blocked until a repeated restart gets one', async () => {
  const { actions, perform, phone, control, commanded, session, sessionsOf, screen } = await open();
  const before = session();
  control.next(RESTART, { type: 'hang' });
  const restarting = perform('restart');
  await phone.pass(121_000);
  await restarting;
  expect(actions.getState()).toMatchObject({ isBlocked: true, canRetry: true, busy: null });
  await perform('remove');
  expect(commanded('room.agent.remove')).toEqual([]);

  await actions.retry();
  expect(actions.getState()).toMatchObject({ isBlocked: false, error: null });
  const [first, second] = commanded('room.agent.restart');
  expect(second).toEqual(first);
  await phone.idle();
  expect(sessionsOf('a')).toEqual([session()]);
  expect(screen.onRestarted.mock.calls).toMatchObject([[before, { id: session() }]]);
});

test('the next action clears the error of a refused restart, and a failed stop can’t be retried', async () => {
  const { actions, perform, control, commanded } = await open();
  control.next(RESTART, { type: 'refuse', error: 'room_agent_session_running' });
  await perform('restart');
  expect(actions.getState()).toMatchObject({
    error: 'room_agent_session_running',
    canRetry: true,
    isBlocked: false,
  });
  useMachinesStore.setState({ machines: [] });
  await perform('stop');
  expect(actions.getState()).toMatchObject({
    error: 'room_agent_machine_offline',
    canRetry: false,
  });
  await actions.retry();
  expect(commanded('room.agent.restart')).toHaveLength(1);
  await perform('restart');
  expect(actions.getState().error).toBeNull();
});

test('"Yes" stops only the run that the person was asked about', async () => {
  const { actions, panel, control, phone } = await open();
  const { session } = panel.getState().data ?? {};
  serveAccountBy(phone.app.accountRuntime);
  useMachinesStore.setState({ machines: phone.app.useMachinesStore.getState().machines });
  const begin = async (runId: string) => {
    const activity = { runId, runPhase: 'thinking', updatedAt: new Date().toISOString() } as const;
    control.setActivity(session?.id ?? '', activity);
    if (session) useSessionsStore.getState().upsertSession({ ...session, activity });
    await phone.idle();
  };
  await begin('run');
  const errors = [];
  for (const next of ['next', 'next']) {
    await actions.ask('stop');
    await begin(next);
    await actions.confirm();
    errors.push(actions.getState().error);
  }
  expect(errors).toEqual(['room_agent_no_active_task', null]);
  expect(control.requests('chat.abort')).toHaveLength(1);
});

test('a mode that another device has set meanwhile is shown and not overwritten', async () => {
  const { panel, control } = await open();
  control.setRoomAgentMode(ROOM, 'a', 'mention_only');
  await panel.mode.choose('paused');
  expect(panel.mode.getState()).toMatchObject({ failure: 'agent_mode_conflict', pending: null });
  expect(panel.getState().data?.member.ownBinding?.activationMode).toBe('mention_only');
  await panel.mode.choose('paused');
  expect(panel.getState().data?.member.ownBinding?.activationMode).toBe('paused');
});

test.each(['stop', 'restart', 'remove'] as const)(
  'the page cannot be left during a %s, and is free afterwards',
  async (action) => {
    const { perform, screen } = await open();
    const events: unknown[] = [];
    screen.onBusy.mockImplementation((isBusy) => events.push(isBusy));
    screen.onRemoved.mockImplementation(() => events.push('removed'));
    await perform(action);
    expect(events).toEqual(action === 'remove' ? [true, false, 'removed'] : [true, false]);
  },
);

test.each([
  [{ type: 'refuse', error: 'room_agent_session_running' }, 'session_restart_running'],
  [{ type: 'hang' }, 'failure_unconfirmed'],
] as const)(
  'a restart that has failed after its panel was closed is told: %j',
  async (fault, text) => {
    const { perform, panel, phone, control, screen } = await open();
    onTestFinished(() => drawnDialogs.setState({ stack: [] }));
    control.next(RESTART, fault);
    screen.onBusy.mockImplementationOnce(panel.stop);
    const restarting = perform('restart');
    await phone.pass(121_000);
    await restarting;
    expect(drawnDialogs.getState().stack).toMatchObject([
      { title: i18n.t('session_restart'), message: i18n.t(text) },
    ]);
  },
);

test('a removal that ends after the account has changed is not reported', async () => {
  const { perform, screen, panel, phone } = await open();
  const memberId = panel.getState().data?.member.id;
  const release = phone.hold('answer', `DELETE /rooms/${ROOM}/members/${memberId}`);
  const removing = perform('remove');
  await phone.idle();
  useAuthStore.setState({ user: { id: 'other', name: 'Ben' } as never });
  onTestFinished(() => useAuthStore.setState({ user: null }));
  release();
  await removing;
  expect(screen.onRemoved).not.toHaveBeenCalled();
  useAuthStore.setState({ user: null });
  await panel.refresh();
  expect(panel.getState()).toEqual({ data: null, failed: true });
});
