/*
 * Exercises a room page where the group and each of the person's agents have a tab, with a private
 * chat behind every agent's tab. `addRoom` prepares the room, `openRoom` opens it, and the helpers
 * below move between tabs and confirm that a text reached the right agent's session. The first
 * test checks that chats, drafts and read reports stay apart. The second changes sessions and
 * membership through `control` while the page is open, and checks that no unsent words are lost.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { CONSENTED, say, transcript } from './support/conversation';
import { button, goBack, sent, waitForScreen, waitForText } from './support/shell';

const openApp = phoneApp();
const { userId, machineId } = HOME;
const PATIENTLY = { timeout: 15_000 };

/** Adds the room "team" with the user's agents Builder and Tester. */
function addRoom(control: Control): void {
  control.addRoom(userId, { id: 'team', name: 'Team' });
  // Both agents belong to the same person, so the room is set to allow two before they are added.
  control.changeRoom('team', { maxAgentsPerMember: 2 });
  // The name also serves as the agent's id. That is why addresses such as `agents/Builder` and
  // calls such as `removeRoomMember('team', 'Tester')` can use it.
  for (const displayName of ['Builder', 'Tester']) {
    const seed = { displayName, machineId, runtimeAdapter: 'claude', workDir: '~' };
    control.addAgent(userId, seed, displayName);
    control.addAgentToRoom(userId, displayName, 'team', 'mention_only');
  }
  control.addRoomMessage('team', 'Maya', 'Good morning');
}

async function openRoom() {
  const path = '/room-workspace?roomId=team';
  const app = await openApp({
    signedIn: true,
    language: 'en',
    path,
    stored: CONSENTED,
    arrange: addRoom,
  });
  await waitForText(app.page, 'Good morning');
  return app;
}

/**
 * Without `selected`, the tab is found in either state.
 */
const tab = (page: Page, name: string | RegExp, selected?: boolean) =>
  page.getByRole('tab', { name, selected });

/**
 * Scrolls sideways by 300 pixels per page: 1 goes to the next tab, -1 to the previous one. The
 * pointer moves first, because a wheel event goes to whatever lies under it.
 */
async function swipe(page: Page, pages: number): Promise<void> {
  await page.mouse.move(195, 300);
  await page.mouse.wheel(pages * 300, 0);
}

/** Waits until the agent's tab is selected and its chat is in view. */
async function waitForAgent(page: Page, name: string): Promise<void> {
  await tab(page, name, true).waitFor();
  const input = page.getByPlaceholder(`Give ${name} a private instruction…`);
  // The chats lie side by side, so an input can exist while it is still off to one side. Its left
  // edge has to come to rest near the left of the screen: 16 passes, 400 or -300 does not. With no
  // box, x is undefined, both comparisons are false, and polling goes on.
  await expect
    .poll(async () => (await input.boundingBox())?.x, PATIENTLY)
    .toSatisfy((x) => x >= 0 && x < 60);
}

/**
 * Sends a text to an agent. First waits until the chat has requested its queue, because the app may not
 * know the machine before that.
 */
async function sendToAgent(
  page: Page,
  control: Control,
  name: string,
  text: string,
): Promise<void> {
  // Looked up on every call, because a restart gives the agent a new session id.
  const agent = control.roomMembers('team').find(({ displayAlias }) => displayAlias === name);
  const asked = (method: string) => () => JSON.stringify(control.requests(method));
  await expect.poll(asked('chat.queue.get'), PATIENTLY).toContain(agent?.binding?.kivoSessionId);
  await say(page, text);
  // Finding the session id among the enqueued messages shows that the text went to this agent and
  // not to its neighbour.
  await expect.poll(asked('chat.enqueue'), PATIENTLY).toContain(agent?.binding?.kivoSessionId);
  await transcript(page).getByText(text).first().waitFor();
}

test('a swipe opens the private chat with each agent, and the group counts as read only while its page is open', async () => {
  const { page, control } = await openRoom();
  const reports = () => sent(control, 'POST /rooms/team/read-state');
  await expect.poll(reports, PATIENTLY).toHaveLength(1);
  // Holds up the upload, so that it is still under way when the swipe leaves the group. Near the
  // end of the test, the send button must be enabled after the return.
  control.next('POST */attachments/init', { type: 'wait', ms: 2000 });
  await at(page, 'room-plus').click();
  const chooser = page.waitForEvent('filechooser');
  await at(page, 'composer-menu-file').click();
  const file = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Plan') };
  await (await chooser).setFiles([file]);

  await swipe(page, 1);
  await waitForAgent(page, 'Builder');
  // Arrives while Builder's chat is open. It must not be reported as read until the group is in
  // view again, so the count of reports below stays at one.
  const { sequence } = control.addRoomMessage('team', 'Maya', 'Anybody here?');
  await sendToAgent(page, control, 'Builder', 'Only for Builder');
  await at(page, 'chat-input').fill('Unsent');

  await swipe(page, 1);
  await waitForAgent(page, 'Tester');
  // Builder's unsent text must not appear in Tester's input.
  expect(await at(page, 'chat-input').inputValue()).toBe('');
  await sendToAgent(page, control, 'Tester', 'Only for Tester');
  expect(await transcript(page).getByText('Only for Builder').count()).toBe(0);

  await tab(page, 'Builder').click();
  await button(page, 'Agent in this group').click();
  await page.waitForURL(/agents\/Builder\?.*contextRoomId=team/);
  await goBack(page);
  await waitForAgent(page, 'Builder');
  await transcript(page).getByText('Only for Builder').first().waitFor();
  expect(await at(page, 'chat-input').inputValue()).toBe('Unsent');
  expect(reports()).toHaveLength(1);

  await swipe(page, -1);
  await waitForText(page, 'Anybody here?');
  await expect.poll(() => at(page, 'room-send').isEnabled()).toBe(true);
  await expect.poll(() => reports().at(-1), PATIENTLY).toEqual({ lastReadSequence: sequence });
  // The group's tab is already selected here, and pressing it again opens the details.
  await tab(page, /^Team/).click();
  await page.waitForURL(/spaces\/details\?roomId=team/);
});

test('the open agent is restarted and removed on another device, and then the person loses access to the room', async () => {
  const { page, control } = await openRoom();
  await tab(page, 'Tester').click();
  await waitForAgent(page, 'Tester');
  await at(page, 'chat-input').fill('Half a sen');
  // The new session replaces the chat in the middle of a word. Typing goes on without another
  // click, so both the draft and the focus have to move to the new input.
  const sessionId = control.restartRoomAgent('team', 'Tester');
  await at(page, `room-tab-${sessionId}`).waitFor();
  await waitForAgent(page, 'Tester');
  await page.keyboard.type('tence');
  await expect.poll(() => at(page, 'chat-input').inputValue()).toBe('Half a sentence');
  await sendToAgent(page, control, 'Tester', 'Afresh');

  // The page switches to the new session while another page covers it. So nobody sees the deleted chat.
  await button(page, 'Agent in this group').click();
  await page.waitForURL(/agents\/Tester/);
  const next = control.restartRoomAgent('team', 'Tester');
  // The room is covered by the agent's page, so its new tab can be attached but not visible.
  await page.getByTestId(`room-tab-${next}`).waitFor({ state: 'attached' });
  await goBack(page);
  await waitForAgent(page, 'Tester');

  await at(page, 'chat-input').fill('Only for Tester');
  control.removeRoomMember('team', 'Tester');
  await at(page, 'room-agent-removed').waitFor();
  await at(page, 'unsent-words').getByText('Only for Tester').waitFor();
  await tab(page, /^Team/).click();
  // The removed agent's page keeps the unsent words on show, and its tab is gone once the group is
  // chosen.
  await tab(page, 'Tester').waitFor({ state: 'detached' });
  await at(page, 'room-input').fill('Half a thought');

  control.forbidRoom('team');
  control.changeRoom('team', { name: 'Closed' });
  await waitForText(page, 'This group chat is unavailable');
  await at(page, 'unsent-words').getByText('Half a thought').waitFor();
  await at(page, 'room-unavailable').getByRole('button', { name: 'Back' }).click();
  await waitForScreen(page, 'rooms');
  // The draft outlives the loss of access: first it is shown on the unavailable page, then in the
  // list, and after access returns it is back in the input.
  await at(page, 'room-row-team').getByText('Half a thought').waitFor();
  control.forbidRoom('team', false);
  await at(page, 'room-row-team').click();
  await expect.poll(() => at(page, 'room-input').inputValue(), PATIENTLY).toBe('Half a thought');
});
