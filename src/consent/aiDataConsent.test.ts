import { beforeEach, expect, test, vi } from 'vitest';
import { chooseButton, dismissDialog, drawnDialogs } from '@/platform/dialogs/drawnDialogs';
import { clear, setItem } from '@/platform/keyValue';
import { openUrl } from '@/platform/openUrl';
import { noteTyping } from '@/ui/input/typing';
import {
  grantAiDataConsent,
  hasAiDataConsent,
  requestAiDataConsent,
  revokeAiDataConsents,
} from './aiDataConsent';

vi.mock('@/platform/openUrl', () => ({ openUrl: vi.fn(async () => {}) }));
vi.mock('@/platform/keyValue', { spy: true });

beforeEach(() => clear());

const ask = (isWanted = () => true) =>
  requestAiDataConsent({
    isWanted,
    accountId: 'ann',
    kind: 'personal',
    title: 'title',
    message: 'message',
    allowLabel: 'allow',
    declineLabel: 'decline',
    privacyLabel: 'privacy',
  });

/** Presses the button with this label. If there is none, closes the question. */
async function answerWith(label: string): Promise<boolean> {
  const answer = ask();
  const dialog = await vi.waitUntil(() => drawnDialogs.getState().stack[0], { interval: 1 });
  const button = dialog.buttons.find(({ text }) => text === label);
  if (button) chooseButton(dialog, button);
  else dismissDialog(dialog);
  return answer;
}

test('the question is asked again until a consent has been stored', async () => {
  expect(await answerWith('decline')).toBe(false);
  expect(await answerWith('the back button')).toBe(false);
  expect(await answerWith('privacy')).toBe(false);
  expect(openUrl).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/\/privacy$/));
  vi.mocked(setItem).mockRejectedValueOnce(new Error('disk full'));
  expect(await answerWith('allow')).toBe(false);

  expect(await answerWith('allow')).toBe(true);
  expect(await ask()).toBe(true);
});

test('each account needs a consent for each kind', async () => {
  await Promise.all([
    grantAiDataConsent('ann', 'personal'),
    grantAiDataConsent('ben', 'room'),
    grantAiDataConsent('ben', 'voice'),
    revokeAiDataConsents('ann'),
  ]);
  expect(await hasAiDataConsent('ann', 'personal')).toBe(false);
  expect(await hasAiDataConsent('ben', 'personal')).toBe(false);
  expect(await hasAiDataConsent('ben', 'room')).toBe(true);
});

test.each(['{"ann":{"personal":true}}', '{"ann":null}', 'null', '{"ann'])(
  'a stored %s is no consent',
  async (stored) => {
    await setItem('vantorel:ai-data-consent:v1', stored);
    expect(await hasAiDataConsent('ann', 'personal')).toBe(false);
  },
);

test('the question appears only when the person has stopped typing, so that no key press answers it', async () => {
  vi.useFakeTimers();
  noteTyping();
  const answer = ask();
  await vi.advanceTimersByTimeAsync(600);
  noteTyping();
  await vi.advanceTimersByTimeAsync(600);
  expect(drawnDialogs.getState().stack).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  vi.useRealTimers();
  for (const dialog of drawnDialogs.getState().stack) dismissDialog(dialog);
  expect(await answer).toBe(false);
});

test('a person who has left before the question appears is not asked', async () => {
  vi.useFakeTimers();
  noteTyping();
  let isThere = true;
  const answer = ask(() => isThere);
  await vi.advanceTimersByTimeAsync(600);
  isThere = false;
  await vi.advanceTimersByTimeAsync(200);
  vi.useRealTimers();
  expect(await answer).toBe(false);
  expect(drawnDialogs.getState().stack).toEqual([]);
});
