import { hasSound } from './sound';
import type { VoiceLine, VoicePartner } from './voiceLines';

/** What anybody who makes a sound is understood to say. */
export const DICTATED = '嗯，请帮我看看登录页面为什么打不开，然后补上测试';

/** 200 ms at 16000 Hz. */
const BYTES_PER_CHARACTER = 6400;

/** The longer the sound, the more of that one sentence it has heard. */
export function recogniseSpeech({ send }: VoiceLine): VoicePartner {
  let bytesOfSound = 0;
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
      if (hasSound(pcm)) bytesOfSound += pcm.length;
      const before = text;
      text = DICTATED.slice(0, Math.ceil(bytesOfSound / BYTES_PER_CHARACTER));
      if (text !== before) send({ type: 'partial', text });
    },
  };
}
