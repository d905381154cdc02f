import type {
  AudioDevice,
  CaptureOptions,
  MicrophoneEvents,
  OutputEvents,
  OutputRoute,
} from '@/platform/audio/types';

type Step = 'permission' | 'microphone' | 'output' | 'route';

/**
 * An audio device for tests. The test decides what the microphones hear. Sound is only simulated: it ends
 * when its length has passed on the (fake) clock.
 */
export function scriptedDevice() {
  const microphones = new Set<{ options: CaptureOptions; events: MicrophoneEvents }>();
  const outputs = new Set<OutputEvents>();
  const held = new Map<Step, Promise<void>>();

  const script = {
    available: true,
    allowed: true,
    fails: undefined as Step | undefined,
    microphones,
    get outputs() {
      return outputs.size;
    },
    route: 'system' as OutputRoute,
    /** Sound that is scheduled, and has neither ended nor been stopped. */
    sounding: new Set<{ samples: Float32Array; at: number; sampleRate: number }>(),
    /** Makes a step wait until the returned function is called. */
    hold(step: Step) {
      let release = () => {};
      held.set(step, new Promise((resolve) => (release = resolve)));
      return release;
    },
    hears(samples: Float32Array = new Float32Array(640).fill(0.25), rate = 16000) {
      for (const { events } of microphones) events.samples(samples, rate);
    },
    /** Simulates that another app takes the audio focus, or gives it back. */
    silenced(isSilenced: boolean) {
      for (const { silenced } of outputs) silenced(isSilenced);
    },
    losesMicrophone() {
      for (const { events } of microphones) events.failed({ message: 'unplugged' });
    },
  };

  async function pass(step: Step) {
    await held.get(step);
    if (script.fails === step) throw new Error(`no ${step}`);
  }

  const device: AudioDevice = {
    canCapture: () => script.available,
    requestPermission: () => pass('permission').then(() => script.allowed),
    async openMicrophone(options, events) {
      await pass('microphone');
      const microphone = { options, events };
      microphones.add(microphone);
      return async () => void microphones.delete(microphone);
    },
    async openOutput(sampleRate, events) {
      await pass('output');
      outputs.add(events);
      const openedAt = Date.now();
      const now = () => (Date.now() - openedAt) / 1000;
      return {
        now,
        play(samples, at, ended) {
          const chunk = { samples, at, sampleRate };
          const left = Math.round((at + samples.length / sampleRate - now()) * 1000);
          const timer = setTimeout(() => script.sounding.delete(chunk) && ended(), left);
          script.sounding.add(chunk);
          return () => {
            clearTimeout(timer);
            script.sounding.delete(chunk);
          };
        },
        close: async () => void outputs.delete(events),
      };
    },
    async setOutputRoute(route) {
      await pass('route');
      script.route = route;
    },
  };

  return { device, script };
}
