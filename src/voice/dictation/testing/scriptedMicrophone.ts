import type { ClipRecorder } from '@/platform/audio/clip/types';
import { createMicrophone } from '@/platform/audio/microphone';
import { createPcmRecorder, DEFAULT_PCM_OPTIONS } from '@/platform/audio/pcmRecorder';
import type { AudioDevice, MicrophoneEvents } from '@/platform/audio/types';

/** The shortest data that counts as an m4a file. */
export const CLIP = Uint8Array.from('....ftypM4A ....mdat', (mark) => mark.charCodeAt(0));

type Step = 'consent' | 'permission' | 'open' | 'clipPermission' | 'clip';

const unused = () => Promise.reject(new Error('A dictation plays nothing'));

/** For tests: a person and a microphone that do what the test says. */
export function scriptedMicrophone() {
  const script = {
    canCapture: true,
    /** A step without an answer here succeeds at once. */
    answers: {} as Partial<Record<Step, boolean | Promise<boolean>>>,
  };
  const asked: Step[] = [];
  /** What the person has read in dialogs. */
  const told: string[] = [];
  const open = new Set<object>();
  let capture: MicrophoneEvents | undefined;

  async function ask(step: Step): Promise<boolean> {
    asked.push(step);
    return script.answers[step] ?? true;
  }

  const device: AudioDevice = {
    canCapture: () => script.canCapture,
    requestPermission: () => ask('permission'),
    async openMicrophone(_options, events) {
      if (!(await ask('open'))) throw new Error('The microphone is busy');
      capture = events;
      open.add(events);
      return async () => void open.delete(events);
    },
    openOutput: unused,
    setOutputRoute: unused,
  };
  const microphone = createMicrophone(device);

  const clipRecorder: ClipRecorder = {
    requestPermission: () => ask('clipPermission'),
    async record() {
      if (!(await ask('clip'))) throw new Error('The microphone is busy');
      const clip = {
        status: () => ({ durationMillis: 1000, metering: -30 }),
        async finish() {
          open.delete(clip);
          return CLIP;
        },
        discard: () => void open.delete(clip),
      };
      open.add(clip);
      return clip;
    },
  };

  return {
    script,
    asked,
    told,
    ports: {
      askConsent: () => ask('consent'),
      createRecorder: () => createPcmRecorder(DEFAULT_PCM_OPTIONS, microphone),
      clipRecorder,
      tellElsewhere: (title: string, text: string) => void told.push(`${title}: ${text}`),
    },
    isOpen: () => open.size > 0,
    /** `loudness` goes from 0 to 1. */
    hears(ms: number, loudness = 0.25): void {
      const { sampleRate } = DEFAULT_PCM_OPTIONS;
      capture?.samples(new Float32Array((sampleRate * ms) / 1000).fill(loudness), sampleRate);
    },
    breaks: () => capture?.failed({ message: 'microphone_lost' }),
  };
}

/** The microphone that all conversations of an app share. */
export const appMicrophone = scriptedMicrophone();
