/*
 * Covers three things: the rules that place an agent in a preparation state, the check that
 * follows a visit to a vendor's page, and the test message to an agent. Calls to the machine, the
 * browser and the app's activity are replaced by functions that the tests control, so each test
 * decides when one succeeds or fails. The two models are driven through their own methods and
 * judged by the state they report.
 */
import { expect, test, vi } from 'vitest';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import { createPreparationCheck } from './preparationCheck';
import {
  getAgentPreparationLinks,
  getAgentPreparationState,
  needsWindowsCodexHint,
} from './preparationRules';
import { type AskForReply, createReplyTest, type ReplyTestSetting, shownResult } from './replyTest';

const machine = { id: 'm1', online: true, agentList: ['codex'] } as Machine;
/**
 * Carries two problems at once, so the rows that use it also show which of them wins.
 */
const mismatch = { runtime: { compatibility: 'version_mismatch' }, authState: 'error' };

// Each of the first five rows also has a problem that a later check would find, so swapping two
// neighbouring checks makes a row fail. For example, the first machine is offline and also belongs
// to somebody else, yet the state is "offline".
test.each<[Partial<Machine>, Partial<MachineAgentInfo>, string]>([
  [{ online: false, role: 'granted' }, {}, 'offline'],
  [{ role: 'granted', agentList: [] }, {}, 'owner'],
  [{ agentList: [] }, mismatch, 'missing'],
  [{}, mismatch, 'version'],
  [{}, { authState: 'required', config: { status: 'error' } }, 'configuration'],
  [{}, { authState: 'required' }, 'login'],
  [{}, { authState: 'ready' }, 'authenticated'],
  [{}, { authState: 'soon' }, 'unknown'],
])('on a machine with %j, an agent with %j is in the state %s', (fields, info, state) => {
  const agent = { type: 'codex', ...info };
  expect(getAgentPreparationState({ ...machine, ...fields }, 'codex', agent)).toBe(state);
});

test('the command for the sign-in is found whatever the prefix of the agent’s type, and "darwin" is not Windows', () => {
  // "constructor" is a name that every plain object inherits, so a lookup in an object literal
  // would find something; the Map finds nothing.
  const commands = ['acp:claude-acp', 'builtin:cursor', 'gemini', 'constructor'].map(
    (type) => getAgentPreparationLinks(type)?.command,
  );
  expect(commands).toEqual(['claude auth login', 'agent login', undefined, undefined]);
  const hinted = ['Windows 11', 'win32', 'Darwin', 'linux'].filter((os) =>
    needsWindowsCodexHint(os, 'builtin:codex', 'missing'),
  );
  expect(hinted).toEqual(['Windows 11', 'win32']);
});

test('returning from a vendor’s page starts one check; a page that could not be opened starts none', async () => {
  // Does nothing until `start` subscribes and replaces it with the guide's own listener.
  let tell = (_activity: string) => {};
  const calls = { onRefresh: vi.fn(async () => {}), openUrl: vi.fn(async () => {}) };
  const guide = createPreparationCheck({
    ...calls,
    machine: () => machine,
    subscribeAppActivity(listener) {
      tell = listener;
      return () => {};
    },
  });
  guide.start();
  // Only the first attempt fails. The same link opens normally further down.
  calls.openUrl.mockRejectedValueOnce(new Error('No browser'));
  await guide.openLink('https://a.example');
  tell('active');
  expect(guide.getState()).toEqual({ checking: false, checkFailed: true, refreshRevision: 0 });

  await guide.openLink('https://a.example');
  // Leaving the app must not use up the pending return; only "active" does.
  tell('background');
  expect(calls.onRefresh).not.toHaveBeenCalled();
  tell('active');
  // Returns at once, because the check begun by "active" is still running, but awaiting it gives
  // that check time to finish. The revision of 1 below proves that neither this call nor the
  // second "active" ran another.
  await guide.check();
  tell('active');
  expect(guide.getState()).toEqual({ checking: false, checkFailed: false, refreshRevision: 1 });

  calls.onRefresh.mockRejectedValue(new Error('offline'));
  await guide.check();
  expect(guide.getState()).toEqual({ checking: false, checkFailed: true, refreshRevision: 1 });
});

function openReplyTest() {
  // The model reads this object anew through a function, so a test simulates a change by assigning
  // to its fields.
  const setting: ReplyTestSetting = {
    accountId: 'me',
    machine,
    agentType: 'codex',
    refreshRevision: 0,
    refreshing: false,
  };
  const ask = vi.fn<AskForReply>(async () => ({ ready: true }));
  const model = createReplyTest(() => setting, ask);
  model.setWorkDir(' ／work ');
  const shown = () => {
    // Null stays null, a failure gives its message key, and a result without an error becomes
    // "passed".
    const result = shownResult(model.getState(), setting);
    return result && (result.error ?? 'passed');
  };
  return { ...model, setting, ask, shown };
}

test.each([
  [{ ready: true }, 'passed'],
  [{ ready: 'true' }, 'agents_validation_response_failed'],
  ['', 'agents_validation_response_failed'],
  ['agent_validation_workdir_not_found', 'agents_validation_workdir_not_found'],
])('a test message answered with %j shows %s', async (answer, shown) => {
  const replyTest = openReplyTest();
  if (typeof answer === 'string') replyTest.ask.mockRejectedValue(new Error(answer));
  else replyTest.ask.mockResolvedValue(answer);
  // The first run sets `running` before it waits for anything, so the second returns immediately
  // and the machine is asked once.
  await Promise.all([replyTest.run(), replyTest.run()]);
  expect(replyTest.shown()).toBe(shown);
  expect(replyTest.ask.mock.calls.map(([, , params]) => params)).toEqual([
    { runtimeAdapter: 'codex', workDir: '/work', modelId: null, sessionMode: 'standard' },
  ]);
});

test.each<Partial<ReplyTestSetting>>([
  { accountId: 'other' },
  { refreshRevision: 1 },
  { machine: { ...machine, agents: [{ type: 'codex', authState: 'required' }] } },
])(
  'a change hides the result of a finished test, and discards the result of a running one (%#)',
  async (change) => {
    const replyTest = openReplyTest();
    // A shallow copy is enough, because the changes replace whole fields and never alter the
    // machine in place.
    const before = { ...replyTest.setting };
    await replyTest.run();
    Object.assign(replyTest.setting, change);
    expect(replyTest.shown()).toBeNull();

    // Starts under the changed setting and ends under the old one, so the keys differ when the
    // answer arrives. The earlier result does not come back either, because starting a run clears
    // it.
    const running = replyTest.run();
    Object.assign(replyTest.setting, before);
    await running;
    expect(replyTest.getState()).toMatchObject({ running: false, result: null });
  },
);
