import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { HOME } from '../local-service/server';
import { pitchOf, samplesOf } from '../local-service/voice/sound';
import { DICTATED } from '../local-service/voice/speechRecognition';
import { at, phoneApp, surfaceApp } from './support/app';
import { addTalk, say, transcript } from './support/conversation';
import { MICROPHONE_HZ, microphoneTracks } from './support/microphone';
import { answer, button } from './support/shell';
import type { Opening } from './support/stage';

const open = phoneApp();
const openDesktop = surfaceApp('desktop');

const PATIENT = { timeout: 20_000 };
const stored = {
  'vantorel:ai-data-consent:v1': JSON.stringify({
    [HOME.userId]: { personal: 1, room: 1, voice: 1 },
  }),
};

async function openTalk(opening: Opening = {}, openApp = open) {
  const app = await openApp({
    path: '/chat/talk',
    signedIn: true,
    language: 'en',
    microphone: true,
    stored,
    ...opening,
    arrange(control, page) {
      addTalk(control, 1);
      return opening.arrange?.(control, page);
    },
  });
  await transcript(app.page).getByText('Answer 1').waitFor();
  return { ...app, text: () => at(app.page, 'chat-input').inputValue() };
}

const openRoom = () =>
  open({
    path: '/room-workspace?roomId=room_product',
    signedIn: true,
    demo: true,
    microphone: true,
    stored,
  });

const expectMicrophoneClosed = (page: Page) =>
  expect.poll(() => microphoneTracks(page), PATIENT).not.toContain('live');

test('spoken words are added to the draft at once, and are corrected after the dictation', async () => {
  const { page, control, text } = await openTalk();
  await at(page, 'chat-input').fill('abc');
  await at(page, 'composer-voice').click();
  await expect.poll(text, PATIENT).toMatch(/^abc\n嗯，请/);
  await at(page, 'composer-voice-meter').click();
  await expect.poll(text, PATIENT).toMatch(/^abc\n请.*。$/);
  await expectMicrophoneClosed(page);

  const { pcm = [] } = control.voiceSockets('/voice/asr')[0] ?? {};
  expect(new Set(pcm.map(({ length }) => length))).toEqual(new Set([1280]));
  expect(pitchOf(samplesOf(Buffer.concat(pcm)), 16_000)).toBeCloseTo(MICROPHONE_HZ, -1);
  expect(control.requests('POST /voice/finalize-text')).toHaveLength(1);

  // If something covers the composer, the microphone is closed and the text stays.
  await at(page, 'chat-input').fill('line\n'.repeat(9));
  await at(page, 'chat-input').evaluate((field) => field.scrollTo({ top: 0 }));
  await at(page, 'composer-voice').click();
  await expect.poll(text, PATIENT).toMatch(/\n嗯，请/);
  expect(await at(page, 'chat-input').evaluate((field) => field.scrollTop)).toBeGreaterThan(0);
  await at(page, 'chat-header-details-btn').click();
  await expectMicrophoneClosed(page);
  await expect.poll(text, PATIENT).toMatch(/\n请.*。$/);
});

test('a dictation and a sent message are completed after the chat was left', async () => {
  const { page, control, text } = await openTalk();
  control.withholdVoiceFrames('/voice/asr', 'end');
  async function leave(): Promise<void> {
    await at(page, 'chat-back-btn').click();
    await at(page, 'chat-input').waitFor({ state: 'detached' });
  }
  await at(page, 'composer-voice').click();
  await expect.poll(text, PATIENT).toMatch(/^嗯，请/);
  await leave();
  await expectMicrophoneClosed(page);
  await page.getByText('atlas').click();
  await page.getByText('Talk', { exact: true }).click();
  await page.getByText('Optimizing').waitFor();
  expect(await text()).toMatch(/^嗯，请/);
  await at(page, 'chat-send').click();
  await leave();
  control.sendVoiceFrame('/voice/asr', { type: 'end', transcript: '请看' });
  const received = () => control.received('talk').map((message) => message.text);
  await expect.poll(received, PATIENT).toEqual(['请看']);
});

test('the person types on while the last words are on their way, and each letter stays', async () => {
  const { page, control, text } = await openTalk();
  const input = at(page, 'chat-input');
  const lastWords = (transcript: string) =>
    control.sendVoiceFrame('/voice/asr', { type: 'end', transcript });
  control.withholdVoiceFrames('/voice/asr', 'end');
  await input.fill('abc');
  await at(page, 'composer-voice').click();
  await expect.poll(text, PATIENT).toMatch(/^abc\n嗯，请/);
  await input.click();
  await page.keyboard.type(' typed');
  await input.evaluate((field: HTMLTextAreaElement) => field.setSelectionRange(1, 1));
  await page.keyboard.type('X');
  const keyboard = await page.context().newCDPSession(page);
  const composed = { text: 'hao', selectionStart: 3, selectionEnd: 3 };
  await keyboard.send('Input.imeSetComposition', composed);
  lastWords('嗯，请看一下');
  await page.waitForTimeout(200);
  // Some more letters may have been recognised, but the last words wait for the end of "hao".
  expect(await text()).toMatch(/^aXhaobc\n嗯，请(?!看一下).* typed$/);
  await keyboard.send('Input.insertText', { text: '好' });
  await expect.poll(text).toBe('aX好bc\n嗯，请看一下 typed');
  await page.keyboard.type('Y');
  expect(await text()).toBe('aX好Ybc\n嗯，请看一下 typed');

  // What is typed after "send" belongs to the next message.
  await input.fill('');
  await at(page, 'composer-voice').click();
  await expect.poll(text, PATIENT).toMatch(/^嗯，请/);
  await at(page, 'chat-send').click();
  await page.keyboard.type('Next');
  lastWords('请看');
  await expect.poll(text).toBe('Next');
  await page.keyboard.type(' one');
  await at(page, 'chat-send').click();
  const received = () => control.received('talk').map((message) => message.text);
  await expect.poll(received, PATIENT).toEqual(['请看', 'Next one']);
});

test('a correction takes a sent message back, and a person who then leaves reads that it was not sent', async () => {
  const { page, control, text } = await openTalk();
  control.withholdVoiceFrames('/voice/asr', 'end');
  await at(page, 'composer-voice').click();
  await expect.poll(text, PATIENT).toMatch(/^嗯，请帮/);
  await at(page, 'chat-send').click();
  await page.keyboard.press('Backspace');
  await page.keyboard.type('Z');
  const corrected = await text();
  control.sendVoiceFrame('/voice/asr', { type: 'end', transcript: `${DICTATED}。` });
  await expect.poll(text).toBe(`${corrected}${DICTATED.slice(corrected.length)}。`);
  expect(control.received('talk')).toEqual([]);
  await at(page, 'chat-back-btn').click();
  await page.getByText('Your message was not sent.').waitFor();
  await answer(page, 'OK');
});

test('a person who opens another tab of a room reads that their message to the room was not sent', async () => {
  const { page, control } = await openRoom();
  control.withholdVoiceFrames('/voice/asr', 'end');
  await button(page, '语音输入').click();
  await expect.poll(() => at(page, 'room-input').inputValue(), PATIENT).toMatch(/^嗯，请/);
  await at(page, 'room-send').click();
  await page.keyboard.press('Backspace');
  await at(page, 'room-tab-sess_helper').click();
  await page.getByText('你的消息没有发出').waitFor();
});

test('on a desktop, Enter ends a dictation, and the next Enter sends the message with its last words', async () => {
  const { page, control, text } = await openTalk({}, openDesktop);
  control.withholdVoiceFrames('/voice/asr', 'end');
  await at(page, 'voice-btn').focus();
  await page.keyboard.press('Enter');
  await expect.poll(text, PATIENT).toMatch(/^嗯，请/);
  await page.keyboard.press('Enter');
  await expectMicrophoneClosed(page);
  await page.keyboard.press('Enter');
  await page.keyboard.type('Next');
  control.sendVoiceFrame('/voice/asr', { type: 'end', transcript: '请看' });
  await expect.poll(text, PATIENT).toBe('Next');
  const received = () => control.received('talk').map((message) => message.text);
  await expect.poll(received, PATIENT).toEqual(['请看']);
});

test('the microphone is closed when a waiting message opens and when the app goes to the background', async () => {
  const { page, control, text } = await openTalk();
  async function dictate(): Promise<void> {
    await at(page, 'chat-input').fill('abc');
    await at(page, 'composer-voice').click();
    await expect.poll(text, PATIENT).toMatch(/^abc\n嗯，请/);
  }
  control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'May I?', content: '' }]);
  await say(page, 'Go');
  await at(page, 'acp-permission-notice').waitFor();
  await say(page, 'And then');
  await at(page, 'queue-card').waitFor();

  await dictate();
  await at(page, 'queue-text').click();
  await expectMicrophoneClosed(page);
  await button(page, 'Close').click();
  await expect.poll(text, PATIENT).toMatch(/^abc\n请.*。$/);

  await dictate();
  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });
  await expectMicrophoneClosed(page);
  await expect.poll(text, PATIENT).toMatch(/^abc\n请.*。$/);
  // A notice would be gone before the person comes back, so it waits for them.
  const notice = page.getByText('Voice input ended when you left the app');
  await page.waitForTimeout(500);
  expect(await notice.count()).toBe(0);
  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: false });
    document.dispatchEvent(new Event('visibilitychange'));
  });
  await notice.waitFor();
});

test('if the browser provides no live sound, a clip is recorded, and sent after the dictation', async () => {
  const { page, control, text } = await openTalk({
    arrange: (_, page) => page.addInitScript('delete window.AudioWorkletNode'),
  });
  await at(page, 'composer-voice').click();
  const height = async () =>
    (await at(page, 'composer-voice-meter').locator('div').first().boundingBox())?.height;
  await expect.poll(height, PATIENT).toBeGreaterThan(6);
  await at(page, 'composer-voice-meter').click();
  await expect.poll(text, PATIENT).toMatch(/^请帮我.*。$/);
  await expectMicrophoneClosed(page);
  expect(control.voiceSockets('/voice/asr')).toEqual([]);
});

test('a room gets the recognised words without a correction, and opening another tab of the room ends the dictation', async () => {
  const { page, control } = await openRoom();
  const text = (input: string) => () => at(page, input).inputValue();
  async function dictateInto(input: string): Promise<void> {
    await at(page, input).fill('abc');
    // The room's other tab also has a composer with this button. It is hidden, so its button isn't found.
    await button(page, '语音输入').click();
    await expect.poll(text(input), PATIENT).toMatch(/^abc\n嗯，请/);
  }

  await dictateInto('room-input');
  await at(page, 'room-send').click();
  await expect
    .poll(() => control.roomMessages('room_product').at(-1)?.text, PATIENT)
    .toMatch(/^abc\n嗯，请/);
  await expect.poll(text('room-input'), PATIENT).toBe('');
  expect(control.requests('POST /voice/*')).toEqual([]);

  await dictateInto('room-input');
  await at(page, 'room-tab-sess_helper').click();
  await expectMicrophoneClosed(page);
  await dictateInto('chat-input');
  await at(page, 'room-tab-group').click();
  await expectMicrophoneClosed(page);
  await expect.poll(text('room-input'), PATIENT).toMatch(/^abc\n嗯，请/);

  await dictateInto('room-input');
  await at(page, 'room-tab-group').click();
  await expectMicrophoneClosed(page);
  const isOpen = () => control.voiceSockets('/voice/asr').map((socket) => socket.open);
  await expect.poll(isOpen, PATIENT).toEqual([false, false, false, false]);
});
