import { type AudioMode, setAudioModeAsync, setIsAudioActiveAsync } from 'expo-audio';
import { AudioManager } from 'react-native-audio-api';
import { keyedQueue } from '@/model/async/keyedQueue';
import { os } from '@/platform/os';
import { abandonFocus, requestFocus } from './audioFocus';
import { phoneAudio } from './phoneAudio';
import type { OutputRoute } from './types';

/** The phone's sound is set up for the first of these that is in use. */
type Use = 'conversation' | 'dictation' | 'clip';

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
const isInConversation = () => [...uses].some(({ use }) => use === 'conversation');
const isForClipsOnly = () => [...uses].every(({ use }) => use === 'clip');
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
  if (isForClipsOnly()) return setAudioModeAsync(FOR_CLIP);
  const atEar = isInConversation() && route === 'system';
  AudioManager.setAudioSessionOptions({
    iosCategory: 'playAndRecord',
    iosMode: isInConversation() ? 'voiceChat' : 'default',
    iosOptions: atEar ? ['allowBluetoothHFP'] : ['allowBluetoothHFP', 'defaultToSpeaker'],
    iosAllowHaptics: true,
  });
  await AudioManager.setAudioSessionActivity(true);
}

const setUpAndroid = () => phoneAudio?.setRoute(isInConversation() ? route : null);

const setUp = () => changes.run('session', os === 'ios' ? setUpIos : setUpAndroid);

async function takeSound() {
  requestFocus(isForClipsOnly());
  await setUp();
}

/** Sets the phone up and opens something, which is given the function that ends its use. */
export async function openFor<T>(
  use: Use,
  open: (leave: () => Promise<void>) => Promise<T>,
): Promise<T> {
  const entry = { use };
  async function leave() {
    uses.delete(entry);
    if (!isInConversation()) route = 'system';
    await setUp()
      .finally(() => uses.size === 0 && abandonFocus())
      .catch(() => {});
  }
  uses.add(entry);
  try {
    await takeSound().catch((error) => {
      // Android lets an app play and record without it.
      if (os === 'ios') throw error;
    });
    return await open(leave);
  } catch (error) {
    await leave();
    throw error;
  }
}

export async function setOutputRoute(next: OutputRoute): Promise<void> {
  if (next === route) return;
  const before = route;
  route = next;
  await setUp().catch((error) => {
    route = before;
    throw error;
  });
}
