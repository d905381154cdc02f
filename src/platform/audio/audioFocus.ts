import { createEventBus } from '@/model/screen/eventBus';
import { subscribeAppActivity } from '@/platform/appState';
import { type Focus, phoneAudio } from './phoneAudio';

let focus: Focus = 'held';
/** What the app has asked of the others; nothing while it leaves the sound to them. */
let request: { mayDuck: boolean } | undefined;
const silences = createEventBus<boolean>('audio-focus');

/** While another app has the sound, this one makes none and hears nothing. */
export const isSilenced = () => focus !== 'held';
export const subscribeSilence = silences.subscribe;

function changeFocus(next: Focus) {
  const wasSilenced = isSilenced();
  focus = next;
  if (isSilenced() !== wasSilenced) silences.publish(isSilenced());
}

/** Other apps fall silent, or only play more quietly. */
export function requestFocus(mayDuck: boolean): void {
  if (!phoneAudio) return;
  request = { mayDuck };
  changeFocus(phoneAudio.requestFocus(mayDuck));
}

export function abandonFocus(): void {
  request = undefined;
  changeFocus('held');
  phoneAudio?.abandonFocus();
}

/** Asks again for the sound that somebody has taken to keep it. */
export function regainFocus(): void {
  if (focus === 'lost' && request) requestFocus(request.mayDuck);
}

phoneAudio?.addListener('focus', (event) => request && changeFocus(event.focus));
subscribeAppActivity((activity) => activity === 'active' && regainFocus());
