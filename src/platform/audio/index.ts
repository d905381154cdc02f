import type { AudioDevice } from './types';

/** Runs in the browser's audio thread, and sends the microphone's samples to the page. */
const TAP = `registerProcessor('tap', class extends AudioWorkletProcessor {
  process([[samples]]) {
    if (samples) this.port.postMessage(samples);
    return true;
  }
});`;

async function addTap(context: AudioContext): Promise<AudioWorkletNode> {
  const address = URL.createObjectURL(new Blob([TAP], { type: 'text/javascript' }));
  await context.audioWorklet.addModule(address).finally(() => URL.revokeObjectURL(address));
  const mono = { channelCount: 1, channelCountMode: 'explicit' } as const;
  return new AudioWorkletNode(context, 'tap', { ...mono, numberOfOutputs: 0 });
}

function openContext(sampleRate: number): AudioContext {
  const context = new AudioContext({ sampleRate });
  // Not awaited, because a browser may wait for the person's first touch before it answers.
  context.resume().catch(() => {});
  return context;
}

function endTracks(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop();
}

export const audioDevice: AudioDevice = {
  canCapture: () => typeof AudioWorkletNode !== 'undefined' && !!navigator.mediaDevices,

  async requestPermission() {
    // A browser asks for permission only when the microphone is opened, so it is opened for a moment.
    try {
      endTracks(await navigator.mediaDevices.getUserMedia({ audio: true }));
      return true;
    } catch (error) {
      if (!navigator.mediaDevices || (error as Error).name === 'NotAllowedError') return false;
      throw error;
    }
  },

  async openMicrophone({ sampleRate, voiceChat = false }, events) {
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: { channelCount: 1, echoCancellation: voiceChat },
    });
    let context: AudioContext | undefined;
    let tap: AudioWorkletNode | undefined;
    async function close() {
      endTracks(stream);
      if (tap) tap.port.onmessage = null;
      await context?.close();
    }
    try {
      context = openContext(sampleRate);
      tap = await addTap(context);
      tap.port.onmessage = ({ data }) => events.samples(data, sampleRate);
      context.createMediaStreamSource(stream).connect(tap);
    } catch (error) {
      await close();
      throw error;
    }
    // A track ends when the microphone is unplugged or its permission is withdrawn.
    for (const track of stream.getTracks()) {
      track.onended = () => events.failed({ message: 'microphone_lost' });
    }
    return close;
  },

  async openOutput(sampleRate, { failed }) {
    const context = openContext(sampleRate);
    context.addEventListener('error', () => failed({ message: 'audio_output_lost' }));
    return {
      now: () => context.currentTime,
      play(samples, at, ended) {
        const buffer = context.createBuffer(1, samples.length, sampleRate);
        buffer.copyToChannel(samples, 0);
        const source = new AudioBufferSourceNode(context, { buffer });
        source.onended = ended;
        source.connect(context.destination);
        source.start(at);
        return () => {
          source.onended = null;
          source.stop();
        };
      },
      close: () => context.close(),
    };
  },

  // A page can't choose where its sound is played.
  setOutputRoute: async () => {},
};
