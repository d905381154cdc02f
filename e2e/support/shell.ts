import type { Locator, Page } from 'playwright-core';
import type { PushStandIn } from '@/platform/push';
import { type Control, DEMO_PHONE } from '../../local-service/control';
import { at } from './app';

declare global {
  var pushStandIn: PushStandIn;
}

export async function signIn(page: Page, phone = DEMO_PHONE): Promise<void> {
  await at(page, 'phone-input').fill(phone);
  await at(page, 'code-input').fill('123456');
  await at(page, 'login-btn').click();
}

export const waitForScreen = (page: Page, screen: string) => at(page, `${screen}-screen`).waitFor();

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Presses a button of the topmost dialog, and waits until the dialog has closed. */
export async function answer(page: Page, name: string): Promise<void> {
  const choice = page.getByRole('dialog').last().getByRole('button', { name, exact: true });
  const pressed = await choice.elementHandle();
  await choice.click();
  await pressed?.waitForElementState('hidden');
}

/** Waits until the text is visible. Announcements for screen readers don't count. */
export const waitForText = (page: Page, text: string) =>
  page
    .getByText(text)
    .and(page.locator(':not([role=status] > p)'))
    .filter({ visible: true })
    .waitFor();

/** The names of the fields that are marked as required for screen readers. */
export const requiredFields = (page: Page) =>
  page
    .locator('[aria-required=true]')
    .evaluateAll((fields) => fields.map((field) => field.getAttribute('aria-label')));

/** The bodies of all requests with this name. */
export const sent = (control: Control, name: string) =>
  control.requests(name).map(({ body }) => body);

/** Opens another address in the running app, which is seconds faster than starting the app there. */
export async function openAddress(page: Page, address: string): Promise<void> {
  await page.evaluate((next) => {
    history.pushState(null, '', next);
    dispatchEvent(new PopStateEvent('popstate', { state: null }));
  }, address);
}

export const goBack = (page: Page) => page.getByRole('button', { name: /^(Back|返回)$/ }).click();

/**
 * Empties the field and types a new text key by key, as a person would. Some fields fill themselves in when
 * they are empty, which must not disturb the typing.
 */
export async function retype(field: Locator, text: string): Promise<void> {
  await field.fill('');
  await field.pressSequentially(text);
}

export async function swipeAndDelete(row: Locator, label: string) {
  const { mouse } = row.page();
  await row.hover({ position: { x: 330, y: 30 } });
  const y = ((await row.boundingBox())?.y ?? 0) + 30;
  await mouse.down();
  await mouse.move(130, y, { steps: 4 });
  await mouse.up();
  await button(row.page(), label).click();
}

/** Adds a machine to the account, and on it the session "s1" with `unread` unread messages. */
export function addSession(control: Control, { unread = 0 } = {}) {
  const userId = control.signIn().user.id;
  const machineId = control.addMachine(userId, { id: 'desk', name: 'Desk' }).id;
  const userState = { sessionId: 's1', userId };
  const attention = unread > 0 && { attentionCount: unread, lastAttentionId: 'last' };
  return control.addSession(
    { id: 's1', title: 'Notes', userId, machineId, workDir: 'atlas', userState, ...attention },
    [{ id: 'last', role: 'agent', payload: 'Done.' }],
  );
}
