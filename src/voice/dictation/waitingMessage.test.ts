import { expect, test, vi } from 'vitest';
import { createDictatedText } from './dictatedText';
import { createWaitingMessage } from './waitingMessage';

vi.mock('@/platform/os', () => ({ runtimePlatform: 'ios' }));

/** A message that was sent from a phone and waits for its photos. */
function sendWithPhotos(draft: string) {
  let shown = draft;
  const text = createDictatedText({
    currentDraft: () => shown,
    write(next) {
      shown = next;
    },
  });
  let arrive = (_isComplete: boolean) => {};
  const allArrived = () => new Promise<boolean>((resolve) => (arrive = resolve));
  const message = createWaitingMessage(text, { allArrived, onChange() {}, tellUnsent() {} });
  const sent = message.send((length) => shown.slice(0, length));
  return {
    report(next: string) {
      shown = next;
      if (text.follow()) message.check(shown);
    },
    photosArrive() {
      arrive(true);
      return sent;
    },
  };
}

test.each([
  ['Look at teh', 'Look at the'],
  ['What do you wan', 'What do you want'],
])(
  '%j, which the phone corrects when "send" closes the keyboard, is sent corrected',
  async (typed, corrected) => {
    const now = vi.spyOn(performance, 'now').mockReturnValue(0);
    const { report, photosArrive } = sendWithPhotos(typed);
    now.mockReturnValue(100);
    report(corrected);
    now.mockReturnValue(3000);
    report(`${corrected}\nNext`);
    expect(await photosArrive()).toBe(corrected);
  },
);

test('a stopped message that comes back into the composer right after "send" is not sent with the new one', async () => {
  const { report, photosArrive } = sendWithPhotos('List the files');
  report('Delete everything\n\nList the files');
  expect(await photosArrive()).toBeUndefined();
});
