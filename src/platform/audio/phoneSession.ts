import { type AudioMode, setAudioModeAsync, setIsAudioActiveAsync } from 'expo-audio';
import { AudioManager } from 'react-native-audio-api';
import { keyedQueue } from '@/model/async/keyedQueue';
import { os } from '@/platform/os';
import { abandonAudioFocus, requestAudioFocus } from './audioFocus';
import { phoneAudio } from './phoneAudio';
import type { OutputRoute } from './types';

/** What the phone's sound is used for. If there are several uses, the first one in this list decides. */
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
    // react-native-audio-api changes the category only while it keeps the session active, so the category
    // is set before the session ends.
    AudioManager.setAudioSessionOptions({ iosCategory: 'playback', iosMode: 'default' });
    await AudioManager.setAudioSessionActivity(false).catch(() => {});
    // react-native-audio-api doesn't end the session of a clip, nor a session that a phone call has
    // interrupted. expo-audio ends both.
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

async function requestSound() {
  requestAudioFocus(isForClipsOnly());
  await setUp();
}

/**
 * Sets up the phone's sound for a use, then calls `open`. `open` gets the function `endUse`, which has to
 * be called when this use is over.
 */
export async function openFor<T>(
  use: Use,
  open: (endUse: () => Promise<void>) => Promise<T>,
): Promise<T> {
  const entry = { use };
  async function endUse() {
    uses.delete(entry);
    // The route that a person chooses is only for the present conversation.
    if (!isInConversation()) route = 'system';
    await setUp()
      .finally(() => uses.size === 0 && abandonAudioFocus())
      .catch(() => {});
  }
  uses.add(entry);
  try {
    await requestSound().catch((error) => {
      // Ignored on Android, where an app can also play and record without the audio focus and without a
      // route.
      if (os === 'ios') throw error;
    });
    return await open(endUse);
  } catch (error) {
    await endUse();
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
