import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { SessionPatch } from '@/model/session/session';
import type { Control } from '../../local-service/control';
import { HOME } from '../../local-service/server';
import { at } from './app';

/** The stored document that says that the person has allowed sending data to their agents. */
export const CONSENTED = {
  'vantorel:ai-data-consent:v1': JSON.stringify({ [HOME.userId]: { personal: 1 } }),
};

/** The conversation's page in the chat that is in front. */
export const transcript = (page: Page) => page.locator('iframe:visible').contentFrame();

/** Sends a message from the composer. */
export async function say(page: Page, text: string): Promise<void> {
  await at(page, 'chat-input').fill(text);
  await at(page, 'chat-send').click();
}

/** Adds the session "talk", with "Question 1", "Answer 1" and so on. */
export function addTalk(control: Control, turns: number, fields: SessionPatch = {}): void {
  const began = Date.now() - 3_600_000;
  const messages = Array.from({ length: turns }, (_, turn) => [
    { role: 'user' as const, ts: began + 2 * turn, payload: `Question ${turn + 1}` },
    { role: 'agent' as const, ts: began + 2 * turn + 1, payload: `Answer ${turn + 1}` },
  ]).flat();
  control.addSession(
    { ...HOME, id: 'talk', title: 'Talk', workDir: '/code/atlas', ...fields },
    messages,
  );
}

export async function openLaunchPanel(page: Page) {
  const plus = at(page, 'project-new-chat');
  // The button is dimmed until the machine is known to be online.
  const opacity = () => plus.locator('..').evaluate((frame) => getComputedStyle(frame).opacity);
  await expect.poll(opacity, { timeout: 10_000 }).toBe('1');
  await plus.click();
  await at(page, 'project-inline-launch-panel').waitFor();
}
