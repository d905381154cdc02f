import type { Page } from 'playwright-core';

declare global {
  interface Window {
    loudspeaker: {
      /** Everything that the page has played, silence included. */
      samples: number[];
      sampleRate: number;
      /**
       * These three are times in milliseconds, by the clock of the audio output. A busy page doesn't delay
       * that clock.
       */
      firstSoundAt?: number;
      /** When the first audio arrived from the service. */
      firstChunkAt?: number;
      /** When the page reported to the service that everything was played. */
      completedAt?: number;
    };
  }
}

/** Records everything that the page plays. Call it before the page loads. */
export async function watchLoudspeaker(page: Page): Promise<void> {
  await page.addInitScript(() => {
    if (window !== top) return;
    const heard: Window['loudspeaker'] = { samples: [], sampleRate: 0 };
    window.loudspeaker = heard;

    const TAP = `registerProcessor('ear', class extends AudioWorkletProcessor {
      process([[samples]]) {
        this.port.postMessage([samples ?? new Float32Array(128), currentTime]);
        return true;
      }
    });`;
    const ears = new Map<BaseAudioContext, AudioNode>();
    const now = () => 1000 * ([...ears.keys()].at(-1)?.currentTime ?? Number.NaN);
    window.AudioContext = class extends AudioContext {
      constructor(options?: AudioContextOptions) {
        super(options);
        // The context with this rate belongs to the microphone, and plays nothing.
        if (this.sampleRate === 16_000) return;
        const input = this.createGain();
        ears.set(this, input);
        heard.sampleRate = this.sampleRate;
        const address = URL.createObjectURL(new Blob([TAP], { type: 'text/javascript' }));
        void this.audioWorklet.addModule(address).then(() => {
          const ear = new AudioWorkletNode(this, 'ear', { numberOfOutputs: 0 });
          ear.port.onmessage = ({
            data: [samples, time],
          }: MessageEvent<[Float32Array, number]>) => {
            if (samples.some(Boolean)) heard.firstSoundAt ??= 1000 * time;
            heard.samples.push(...samples);
          };
          input.connect(ear);
        });
      }
    };

    const { connect } = AudioNode.prototype;
    AudioBufferSourceNode.prototype.connect = function (this: AudioNode, target: AudioNode) {
      const ear = ears.get(this.context);
      if (ear && target === this.context.destination) Reflect.apply(connect, this, [ear]);
      return Reflect.apply(connect, this, [target]);
    } as typeof connect;

    window.WebSocket = class extends WebSocket {
      constructor(url: string | URL) {
        super(url);
        this.addEventListener('message', ({ data }) => {
          if (typeof data !== 'string') heard.firstChunkAt ??= now();
        });
      }
      override send(data: string) {
        if (`${data}`.includes('playback_complete')) heard.completedAt ??= now();
        super.send(data);
      }
    };
  });
}

/** `sound` is everything from the first to the last sample that isn't silence. */
export async function played(page: Page) {
  const { samples, ...heard } = await page.evaluate(() => window.loudspeaker);
  const sound = samples.slice(samples.findIndex(Boolean), samples.findLastIndex(Boolean) + 1);
  return { ...heard, sound };
}
