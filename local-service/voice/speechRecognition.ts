import { hasSound, samplesOf } from './sound';
import type { VoiceLine, VoicePartner } from './voiceLines';

/** The sentence that is recognised, whatever the person says. */
export const DICTATED = '嗯，请帮我看看登录页面为什么打不开，然后补上测试';

/** One character is recognised for every 200 ms of sound at 16000 Hz. */
const BYTES_PER_CHARACTER = 6400;

/** The character for a loudness between 0 and 1, in steps of a thousandth. */
export const loudnessCharacter = (level: number): string =>
  String.fromCharCode(0xac00 + Math.round(level * 1000));

/** Pretends to recognise speech, for dictation. */
export function createSpeechRecognition() {
  let hearsLoudness = false;

  /** The longer the sound, the more of the sentence is recognised. */
  function hearSentence() {
    let bytesOfSound = 0;
    return (pcm: Buffer) => {
      if (hasSound(pcm)) bytesOfSound += pcm.length;
      return DICTATED.slice(0, Math.ceil(bytesOfSound / BYTES_PER_CHARACTER));
    };
  }

  function hearLoudness() {
    let characters = '';
    return (pcm: Buffer) => {
      const [level = 0] = samplesOf(pcm);
      characters += loudnessCharacter(level);
      return characters;
    };
  }

  return {
    answer: (line: VoiceLine) =>
      recogniseSpeech(line, hearsLoudness ? hearLoudness() : hearSentence()),
    controls: {
      /** From now on, each frame is recognised as one character, which depends on how loud the frame is. */
      hearLoudness(): void {
        hearsLoudness = true;
      },
    },
  };
}

export type SpeechRecognition = ReturnType<typeof createSpeechRecognition>;

/** `hear` returns everything that was recognised on this connection so far. */
function recogniseSpeech({ send }: VoiceLine, hear: (pcm: Buffer) => string): VoicePartner {
  let text = '';

  return {
    frame({ type }) {
      if (type === 'start') send({ type: 'ready' });
      if (type === 'ping') send({ type: 'pong' });
      if (type !== 'stop') return;
      if (text) send({ type: 'final', text, index: 0 });
      send({ type: 'end', transcript: text });
    },
    sound(pcm) {
      const before = text;
      text = hear(pcm);
      if (text !== before) send({ type: 'partial', text });
    },
  };
}
