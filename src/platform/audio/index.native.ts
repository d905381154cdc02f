import { setAudioModeAsync } from 'expo-audio';
import { AudioContext, AudioManager, AudioRecorder } from 'react-native-audio-api';
import { keyedQueue } from '@/model/async/keyedQueue';
import { subscribeAppActivity } from '@/platform/appState';
import { os } from '@/platform/os';
import type { AudioDevice, OutputRoute } from './types';

/** What the phone's sound is set up for: the most demanding of its present uses. */
type Use = 'conversation' | 'capture';

const uses = new Set<{ use: Use }>();
let route: OutputRoute = 'system';
const changes = keyedQueue();

const inConversation = () => [...uses].some(({ use }) => use === 'conversation');

async function setUpIos() {
  if (uses.size === 0) {
    // Other apps get their sound back, and a video plays through the loudspeaker again.
    await AudioManager.setAudioSessionActivity(false).catch(() => {});
    AudioManager.setAudioSessionOptions({ iosCategory: 'playback', iosMode: 'default' });
    return;
  }
  const atEar = inConversation() && route === 'system';
  AudioManager.setAudioSessionOptions({
    iosCategory: 'playAndRecord',
    iosMode: inConversation() ? 'voiceChat' : 'default',
    iosOptions: atEar ? ['allowBluetoothHFP'] : ['allowBluetoothHFP', 'defaultToSpeaker'],
    iosAllowHaptics: true,
  });
  await AudioManager.setAudioSessionActivity(true);
}

let atEarOnAndroid = false;

async function setUpAndroid() {
  const atEar = inConversation() && route === 'system';
  // The mode is the whole phone's: it is left alone unless a call needs it or has changed it.
  if (atEar === atEarOnAndroid) return;
  await setAudioModeAsync({ shouldRouteThroughEarpiece: atEar });
  atEarOnAndroid = atEar;
}

const setUp = () => changes.run('session', os === 'ios' ? setUpIos : setUpAndroid);

/** Sets the phone up and opens something, which is given the function that ends its use. */
async function openFor<T>(use: Use, open: (leave: () => Promise<void>) => Promise<T>): Promise<T> {
  const entry = { use };
  async function leave() {
    uses.delete(entry);
    if (!inConversation()) route = 'system';
    await setUp().catch(() => {});
  }
  uses.add(entry);
  try {
    await setUp();
    return await open(leave);
  } catch (error) {
    await leave();
    throw error;
  }
}

export const audioDevice: AudioDevice = {
  canCapture: () => true,

  // Looked up first: on Android even a request that is granted at once needs the app in front.
  requestPermission: async () =>
    (await AudioManager.checkRecordingPermissions()) === 'Granted' ||
    (await AudioManager.requestRecordingPermissions()) === 'Granted',

  openMicrophone: ({ sampleRate, frameDurationMs, voiceChat }, events) =>
    openFor(voiceChat ? 'conversation' : 'capture', async (leave) => {
      const recorder = new AudioRecorder();
      function unsubscribe() {
        recorder.clearOnAudioReady();
        recorder.clearOnError();
      }
      try {
        recorder.onError(events.failed);
        const bufferLength = Math.round((sampleRate * frameDurationMs) / 1000);
        const subscribed = recorder.onAudioReady(
          { sampleRate, bufferLength, channelCount: 1 },
          ({ buffer, numFrames }) =>
            events.samples(buffer.getChannelData(0).subarray(0, numFrames), buffer.sampleRate),
        );
        const started = subscribed.status === 'error' ? subscribed : await recorder.start();
        if (started.status === 'error') throw new Error(started.message);
      } catch (error) {
        unsubscribe();
        throw error;
      }
      return async () => {
        try {
          await recorder.stop();
        } finally {
          unsubscribe();
          await leave();
        }
      };
    }),

  openOutput: (sampleRate, failed) =>
    openFor('conversation', async (leave) => {
      const context = new AudioContext({ sampleRate });
      await context.resume().catch(async (error) => {
        await context.close();
        throw error;
      });
      // When another app has taken the sound, iOS need not give it back, and the library reports
      // nothing. Input and output share an engine, which this starts again unless it is running.
      const unsubscribe = subscribeAppActivity((activity) => {
        if (os !== 'ios' || activity !== 'active') return;
        context.resume().catch(() => failed({ message: 'audio_output_lost' }));
      });
      return {
        now: () => context.currentTime,
        play(samples, at, ended) {
          const buffer = context.createBuffer(1, samples.length, sampleRate);
          buffer.copyToChannel(samples, 0);
          const source = context.createBufferSource();
          source.buffer = buffer;
          // The library holds a listener, and with it the sound, until it is taken off.
          source.onEnded = () => {
            source.onEnded = null;
            ended();
          };
          source.connect(context.destination);
          // It rounds a time down to a sample, and one sample too early is heard as a click.
          source.start(at + 0.5 / sampleRate);
          return () => {
            source.onEnded = null;
            source.stop();
          };
        },
        close() {
          unsubscribe();
          return context.close().finally(leave);
        },
      };
    }),

  async setOutputRoute(next) {
    const before = route;
    route = next;
    await setUp().catch((error) => {
      route = before;
      throw error;
    });
  },
};
