import { type ListAnswer, listAnswers } from '@/model/account/listAnswers';
import { DesktopHostError } from '@/platform/desktopHost/call';

/**
 * Settles once the service has told the list of rooms, and fails where it did not: an empty database
 * says nothing of an account before.
 */
export function roomListIsKnown(): Promise<void> {
  return new Promise((resolve, reject) => {
    const look = (answer: ListAnswer): boolean => {
      if (answer === 'awaited') return false;
      if (answer === 'answered') resolve();
      else {
        reject(new DesktopHostError('NETWORK_UNAVAILABLE', 'The rooms are not known yet.', true));
      }
      return true;
    };
    if (look(listAnswers.getState().rooms)) return;
    const unsubscribe = listAnswers.subscribe(({ rooms }) => {
      if (look(rooms)) unsubscribe();
    });
  });
}
