import { delay } from '@/model/async/delay';
import { subscribeAppActivity } from '@/platform/appState';

/** A new window may become active a moment before the old one has closed. */
const REPLACED_WITHIN_MS = 1000;

let giveUp = () => {};

/**
 * To be called when the app's window closes. Android may replace the window behind an open photo picker, for example after
 * a change of the text size. The picker then never answers.
 */
export const windowClosed = (): void => giveUp();

/** The answer of a photo picker. Rejects if the app's window closes while the picker is open. */
export function whileWindowIsOpen<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    let isOpen = true;
    giveUp = () => {
      if (isOpen) reject(new Error('The window was closed behind the picker'));
    };
    const endWatch = subscribeAppActivity(async (activity) => {
      if (activity !== 'active') return;
      endWatch();
      await delay(REPLACED_WITHIN_MS);
      // The picker has closed. The phone fetches the chosen photos even without a window.
      isOpen = false;
    });
    answer.then(resolve, reject);
  });
}
