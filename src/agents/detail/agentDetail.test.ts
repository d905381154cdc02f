/*
 * Tests the model behind the agent's page and the one-line summary of an agent. `openDetail`
 * starts the model on fake ports and focuses it, which begins the local read and the service
 * request. The tests then set the order of the answers with `holdNext` and `settle`, and publish
 * agent events for changes that come from elsewhere.
 */
import { expect, test, vi } from 'vitest';
import {
  anAgent,
  fakeAgentPorts,
  holdNext,
  machineWith,
  settle,
  started,
} from '@/agents/testing/agentFixtures';
import { i18n } from '@/i18n/setup';
import { publishAgentRefreshEvent, publishAgentReplicaRevision } from '@/model/agent/agentEvents';
import { DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY } from '@/model/agent/permissionPolicy';
import { joinFacts } from '@/model/text/joinFacts';
import { createAgentDetail } from './agentDetail';
import { summarizeAgent } from './summarizeAgent';

/**
 * `retry` is the one repair action for which `repair` sends a request.
 */
const agent = anAgent('a', { availability: 'unavailable', repairAction: 'retry' });

/**
 * `started` has to come before `focus`, because the model counts as current only once it was
 * started. `blur` is the cleanup that `focus` returns.
 */
function openDetail(ports = fakeAgentPorts(agent)) {
  const screen = { onUnavailable: vi.fn(), onRepairFailed: vi.fn() };
  const detail = started(createAgentDetail(ports, 'a', screen));
  return { ...ports, ...screen, detail, blur: detail.focus() };
}

test.each([agent, null])(
  'a failure is shown only after the local copy was read, case %#',
  async (copy) => {
    const ports = fakeAgentPorts();
    // Holds back the local read, so the service's failure arrives first.
    const read = holdNext(ports.local.getAgent);
    ports.client.getAgent.mockRejectedValue(new Error('offline'));
    const { detail, onUnavailable } = openDetail(ports);
    await settle();
    await read(copy);
    expect(detail.getState().agent).toBe(copy);
    expect(detail.getState().failed).toBe(true);
    // A plain `offline` error doesn't mean that the agent was deleted, so the screen stays open.
    expect(onUnavailable).not.toHaveBeenCalled();
  },
);

test('an agent that was deleted elsewhere is deleted on the phone too, and its screen closes when it comes to the front', async () => {
  const { detail, blur, service, stored, onUnavailable } = openDetail();
  await settle();
  // From here on the model may learn of the deletion, but must not close whatever screen is on
  // top.
  blur();
  service.clear();
  publishAgentReplicaRevision();
  await settle();
  expect(stored.size).toBe(0);
  expect(onUnavailable).not.toHaveBeenCalled();
  // Focusing loads again and closes the screen. Closing also marks it as no longer in front, so
  // the extra refresh can't close it twice.
  detail.focus();
  await settle();
  await detail.refresh();
  expect(onUnavailable).toHaveBeenCalledOnce();
});

test('a repair is sent once, may fail, and is not undone by an older answer', async () => {
  const { detail, client, onRepairFailed } = openDetail();
  await settle();
  client.recoverAgent.mockRejectedValueOnce(new Error('500'));
  // The second call returns at once, because the first sets `repairing` before it waits for
  // anything.
  await Promise.all([detail.repair(), detail.repair()]);
  expect(client.recoverAgent).toHaveBeenCalledOnce();
  expect(onRepairFailed).toHaveBeenCalledOnce();
  const older = holdNext(client.getAgent);
  void detail.refresh();
  await detail.repair();
  await older(agent);
  expect(detail.getState()).toMatchObject({ agent: { availability: 'ready' }, repairing: false });
});

test("after its machine was removed, an agent can't be repaired, even before the service has answered", async () => {
  const { detail, client } = openDetail();
  await settle();
  // This answer is never released, so only the event can have changed the agent.
  holdNext(client.getAgent);
  publishAgentRefreshEvent({
    type: 'event',
    event: 'machine.removed',
    payload: { machineId: 'X' },
  });
  await detail.repair();
  expect(client.recoverAgent).not.toHaveBeenCalled();
});

// Each case gives the fields that differ from the fixture. In the second, `s` is found among the
// machine's Codex models and shown as `Standard`. In the third, `big` is ignored because there is
// no runtime. In the last, the machine reports no Cursor models, so the id `big` itself appears.
test.each([
  [{}, 'Codex · Default model · X · app · Work independently · Full access'],
  [{ modelId: 's' }, 'Codex · Standard · X · app · Work independently · Full access'],
  [
    { runtimeAdapter: '', modelId: 'big', machineName: 'Desk', workDir: '~' },
    'Machine not configured · Default model · Desk · ~ · Work independently · Full access',
  ],
  [
    {
      runtimeAdapter: 'cursor',
      modelId: 'big',
      sessionMode: 'manager' as const,
      permissionPolicy: DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY,
    },
    'Cursor · big · X · app · Delegate work · Modify working directory',
  ],
])('an agent is summed up in one line, case %#', (fields, summary) => {
  const machine = machineWith('X', { type: 'codex', models: [{ id: 's', name: 'Standard' }] });
  expect(joinFacts(...summarizeAgent(anAgent('a', fields), machine, i18n.getFixedT('en')))).toBe(
    summary,
  );
});
