import { type NativeModule, requireOptionalNativeModule } from 'expo';
import { type AudioMode, setAudioModeAsync, setIsAudioActiveAsync } from 'expo-audio';
import { AudioManager } from 'react-native-audio-api';
import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import { subscribeAppActivity } from '@/platform/appState';
import { os } from '@/platform/os';
import type { OutputRoute } from './types';

type Use = 'conversation' | 'dictation' | 'clip';

/** "lent" to an app that will give it back, such as a phone call; "lost" to one that keeps it. */
type Focus = 'held' | 'lent' | 'lost';

type PhoneAudioEvents = {
  focus(event: { focus: Focus }): void;
  /** A conversation's sound goes another way, and what hears it may be another microphone. */
  carrier(): void;
};

declare class PhoneAudio extends NativeModule<PhoneAudioEvents> {
  requestFocus(mayDuck: boolean): Focus;
  abandonFocus(): void;
  setRoute(route: OutputRoute | null): Promise<void>;
}

/** The app's own, in `modules/phone-audio`. An iPhone does by itself what Android leaves to each app. */
const phoneAudio = requireOptionalNativeModule<PhoneAudio>('PhoneAudio');

const AT_REST: Partial<AudioMode> = {
  allowsRecording: false,
  interruptionMode: 'mixWithOthers',
  playsInSilentMode: true,
  shouldPlayInBackground: false,
  shouldRouteThroughEarpiece: false,
};
const FOR_CLIP: Partial<AudioMode> = {
  ...AT_REST,
  allowsRecording: true,
  interruptionMode: 'duckOthers',
};

const uses = new Set<{ use: Use }>();
const isUsedFor = (wanted: Use) => [...uses].some(({ use }) => use === wanted);
let route: OutputRoute = 'system';
const changes = keyedQueue();

async function setUpIos() {
  if (uses.size === 0) {
    // The library changes nothing on a session that it does not hold active: this goes first.
    AudioManager.setAudioSessionOptions({ iosCategory: 'playback', iosMode: 'default' });
    await AudioManager.setAudioSessionActivity(false).catch(() => {});
    // Nor does it hold a clip's session, or one that a phone call has interrupted.
    await setIsAudioActiveAsync(false).catch(() => {});
    await setAudioModeAsync(AT_REST);
    return;
  }
  const inConversation = isUsedFor('conversation');
  if (!inConversation && !isUsedFor('dictation')) return setAudioModeAsync(FOR_CLIP);
  const atEar = inConversation && route === 'system';
  AudioManager.setAudioSessionOptions({
    iosCategory: 'playAndRecord',
    iosMode: inConversation ? 'voiceChat' : 'default',
    iosOptions: atEar ? ['allowBluetoothHFP'] : ['allowBluetoothHFP', 'defaultToSpeaker'],
    iosAllowHaptics: true,
  });
  await AudioManager.setAudioSessionActivity(true);
}

const setUpAndroid = () => phoneAudio?.setRoute(isUsedFor('conversation') ? route : null);

const setUp = () => changes.run('session', os === 'ios' ? setUpIos : setUpAndroid);

let focus: Focus = 'held';
const silences = createEventBus<boolean>('phone-audio');

/** Another app has the sound: the app makes none, and hears nothing. */
export const isSilenced = () => focus !== 'held';
export const subscribeSilence = silences.subscribe;

function changeFocus(next: Focus) {
  const wasSilenced = isSilenced();
  focus = next;
  if (isSilenced() !== wasSilenced) silences.publish(isSilenced());
}

function requestFocus() {
  const mayDuck = !isUsedFor('conversation') && !isUsedFor('dictation');
  if (phoneAudio) changeFocus(phoneAudio.requestFocus(mayDuck));
}

phoneAudio?.addListener('focus', (event) => changeFocus(event.focus));
subscribeAppActivity((activity) => {
  if (activity === 'active' && focus === 'lost' && uses.size > 0) requestFocus();
});

/** Sets the phone up and opens something, which is given the function that ends its use. */
export async function openFor<T>(
  use: Use,
  open: (leave: () => Promise<void>) => Promise<T>,
): Promise<T> {
  const entry = { use };
  async function leave() {
    uses.delete(entry);
    if (!isUsedFor('conversation')) route = 'system';
    await setUp().catch(() => {});
    if (uses.size > 0) return;
    phoneAudio?.abandonFocus();
    changeFocus('held');
  }
  uses.add(entry);
  try {
    requestFocus();
    await setUp();
    return await open(leave);
  } catch (error) {
    await leave();
    throw error;
  }
}

export async function setOutputRoute(next: OutputRoute): Promise<void> {
  const before = route;
  route = next;
  await setUp().catch((error) => {
    route = before;
    throw error;
  });
}

/** Calls the listener whenever what hears the person may be another microphone. */
export function subscribeCarrier(listener: () => void): () => void {
  const subscription = phoneAudio?.addListener('carrier', listener);
  return () => subscription?.remove();
}
