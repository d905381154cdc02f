import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { answer, button, goBack, sent, waitForScreen, waitForText } from './support/shell';

const openApp = phoneApp();
const { userId, machineId } = HOME;
const ROOM = 'room';

/** Maya's room, in which a member may have one agent. */
async function open(path: string, arrange?: (control: Control) => unknown) {
  const app = await openApp({
    signedIn: true,
    language: 'en',
    path,
    arrange(control) {
      const maya = control.addAccount('+8613900000009', { name: 'Maya' });
      control.addRoom(maya.id, { id: ROOM, name: 'Launch' });
      control.addRoomMember(ROOM, userId);
      const seed = { displayName: 'Helper', machineId, runtimeAdapter: 'claude', workDir: '~' };
      control.addAgent(userId, seed, 'helper');
      arrange?.(control);
    },
  });
  // Wait until the app has stored the machine. Only then does it send requests to the machine, such as
  // this subscription.
  await expect.poll(() => sent(app.control, 'session.body.replica.subscribe')).not.toEqual([]);
  return app;
}

const addHelperToRoom = (control: Control) =>
  control.addAgentToRoom(userId, 'helper', ROOM, 'auto_follow');
const bindings = (control: Control) =>
  control.roomMembers(ROOM).flatMap(({ binding }) => binding ?? []);

async function chooseMode(page: Page, mode: string): Promise<void> {
  await at(page, `work-mode-${mode}`).click();
  await at(page, 'work-mode-sheet').waitFor({ state: 'hidden' });
}

test('a new agent joins a room in the chosen mode at the second attempt, and then no other agent may join', async () => {
  const { page, control } = await open(`/spaces/details?roomId=${ROOM}`, (control) =>
    // The form for a new agent selects the tool that was used last: Codex.
    control.addSession({ ...HOME, workDir: '.', agentType: 'codex' }, [
      { role: 'user', payload: 'Hi' },
    ]),
  );
  await at(page, 'my-agents-add').click();
  await at(page, 'agent-add-create').click();
  await page.getByRole('radio', { name: 'Codex', checked: true }).waitFor();
  await at(page, 'agent-display-name-input').fill('Scout');
  await at(page, 'agent-description-input').fill('Looks around');
  await at(page, 'agent-create-header').click();
  await button(page, 'Allow and connect').click();
  await page.getByRole('checkbox', { name: /^Scout/, checked: true }).waitFor();
  await page.getByRole('button', { name: 'Group chat work mode' }).click();
  await chooseMode(page, 'mention_only');

  control.next('room.agent.bind-managed', { type: 'refuse' });
  await button(page, 'Add 1 Agent').click();
  await at(page, 'agent-add-error').getByRole('button', { name: 'Retry' }).click();
  await at(page, 'my-agents').getByText('Mention to respond').waitFor();
  expect(bindings(control)).toMatchObject([{ activationMode: 'mention_only' }]);

  await at(page, 'my-agents-add').click();
  await waitForText(page, 'Your Agent quota is full');
});

test("a person changes an agent's mode in a room, stops its task, restarts its chat and removes it", async () => {
  const { page, control } = await open(`/spaces/details?roomId=${ROOM}`, (control) =>
    control.addMessage(addHelperToRoom(control), { id: 'hi', ts: Date.now(), payload: 'Hi' }),
  );
  const first = bindings(control)[0]?.kivoSessionId ?? '';
  await at(page, 'my-agent-helper').click();

  // While the change is being saved, the screen can't be left.
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  await page.route('**/agent-mode', (route) => released.then(() => route.continue()));
  await at(page, 'participation-mode').click();
  await chooseMode(page, 'paused');
  await goBack(page);
  await waitForText(page, 'Applying work mode. Please wait.');
  await answer(page, 'OK');
  release();
  await at(page, 'participation-mode').getByText('Pause work').waitFor();

  control.setActivity(first, { runId: 'run', runPhase: 'thinking' });
  await at(page, 'participation-stop').click();
  await answer(page, 'Stop current task');
  await expect.poll(() => sent(control, 'chat.abort')).toHaveLength(1);
  control.setActivity(first, null);
  await at(page, 'participation-stop').waitFor({ state: 'hidden' });

  await at(page, 'participation-restart').click();
  await answer(page, 'Start over');
  await expect.poll(() => control.session(first)?.deletedAt).toBeTruthy();

  await at(page, 'participation-remove').click();
  await answer(page, 'Remove');
  await at(page, 'my-agents').getByText('No Agents have been added yet').waitFor();
});

test.each<[string, (control: Control) => void]>([
  [
    'somebody else has removed an agent from its room',
    (control) => control.removeRoomMember(ROOM, 'Helper'),
  ],
  [
    "an agent's dissolved room was deleted from the list",
    (control) => {
      control.changeRoom(ROOM, { status: 'archived' });
      control.clearRoomHistory(ROOM, userId);
    },
  ],
])("after %s, the agent's page leads to its scheduled tasks", async (_, loseRoom) => {
  const { page, control } = await open('/agents/helper', (control) => {
    control.addSchedule({ sessionId: addHelperToRoom(control), prompt: 'Write the report' });
    loseRoom(control);
  });
  await at(page, 'conversations-outside-rooms').getByRole('button').click();
  await at(page, 'chat-header-details-btn').click();
  await page.getByText('Write the report').click();
  await at(page, 'schedule-delete').click();
  await at(page, 'schedule-delete').waitFor({ state: 'hidden' });
  expect(control.activeSchedules()).toEqual([]);
  await page.keyboard.press('Escape');
  await goBack(page);
  await at(page, 'conversations-outside-rooms').waitFor({ state: 'hidden' });
});

test('after somebody else has removed an agent from a room, its page leads to the question that it still asks', async () => {
  const { page } = await open('/agents/helper', (control) => {
    const sessionId = addHelperToRoom(control);
    control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'May I?', content: 'npm publish' }]);
    control.say(sessionId, 'Publish it');
    control.removeRoomMember(ROOM, 'Helper');
  });
  await at(page, 'conversations-outside-rooms').getByText('Approval needed').click();
  await at(page, 'acp-permission-allow_once').click();
  await goBack(page);
  await waitForText(page, 'No conversations yet');
});

test("the page for agent settings opens the agent at once if it is the person's only one in the room", async () => {
  const { page } = await open(`/spaces/agent-settings?roomId=${ROOM}`, addHelperToRoom);
  await waitForScreen(page, 'agent-detail');
  await at(page, 'participation-mode').getByText('Auto follow').waitFor();
});
