import { randomUUID } from 'node:crypto';
import { hasSound, tone } from './sound';
import type { VoiceLine, VoicePartner } from './voiceLines';

export const CHIEF_VOICE = { hz: 660, sampleRate: 24_000, ms: 1000 } as const;

const CHUNK_MS = 40;
const CHUNK_BYTES = (2 * CHIEF_VOICE.sampleRate * CHUNK_MS) / 1000;
const THINKING_MS = 300;
/** A sound in fewer frames counts as noise. A frame has 40 ms. */
const FRAMES_OF_SPEECH = 3;
/** A silence in fewer frames doesn't end the question, because the person may be breathing. */
const FRAMES_OF_PAUSE = 12;

const QUESTION = ['今天的', '构建', '怎么样了？'];
const ANSWER = ['构建已经通过，', '有两个会话', '在等你确认。'];

/**
 * The "chief", the assistant of a call. It understands nothing: after sound and a pause, it hums an answer.
 */
export function answerCall({ send }: VoiceLine): VoicePartner {
  let spoken = 0;
  let paused = 0;
  let thinking: NodeJS.Timeout | undefined;
  /** The id of the answer, from the end of the question until the client has played the answer. */
  let answering: string | undefined;

  function answer(responseId: string) {
    const { hz, ms, sampleRate } = CHIEF_VOICE;
    send({ type: 'audio_start', responseId, sampleRate });
    for (const text of ANSWER) send({ type: 'output_transcript', responseId, text, final: false });
    // The whole answer is sent at once, because real speech synthesis also sends sound faster than it is
    // played.
    const pcm = tone(hz, ms, sampleRate);
    for (let at = 0; at < pcm.length; at += CHUNK_BYTES) send(pcm.subarray(at, at + CHUNK_BYTES));
    send({ type: 'output_transcript', responseId, text: ANSWER.join(''), final: true });
    send({ type: 'audio_done', responseId });
  }

  function endQuestion() {
    send({ type: 'input_transcript', text: QUESTION.join(''), final: true });
    send({ type: 'status', state: 'thinking' });
    answering = `response_${randomUUID().slice(0, 8)}`;
    thinking = setTimeout(answer, THINKING_MS, answering);
  }

  return {
    frame({ type, responseId }) {
      if (type === 'start') {
        send({
          type: 'ready',
          conversationId: `conversation_${randomUUID().slice(0, 8)}`,
          projects: [],
          inputSampleRate: 16_000,
          outputSampleRate: CHIEF_VOICE.sampleRate,
        });
      } else if (type === 'ping') {
        send({ type: 'pong' });
      } else if (type === 'playback_complete' && responseId === answering) {
        answering = undefined;
        send({ type: 'status', state: 'listening' });
      }
    },
    sound(pcm) {
      if (answering) return;
      if (hasSound(pcm)) {
        paused = 0;
        // Every third frame with sound adds a part of the question. For other frames, the index is no whole
        // number, so there is no text.
        const text = QUESTION[++spoken / FRAMES_OF_SPEECH - 1];
        if (text) send({ type: 'input_transcript', text, final: false });
      } else if (++paused === FRAMES_OF_PAUSE) {
        if (spoken >= FRAMES_OF_SPEECH) endQuestion();
        spoken = 0;
      }
    },
    closed: () => clearTimeout(thinking),
  };
}
