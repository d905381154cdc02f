import { useEffect, useMemo, useState } from 'react';
import type { Recording } from '@/chat-page/recorded/recordings';

const TICK_MS = 30;
const CHARACTERS_PER_TICK = 12;

/** The messages of a recording. With `streaming`, its last answer appears bit by bit. */
export function usePlayback(recording: Recording, streaming: boolean) {
  const { messages, runPhase } = recording;
  const position = messages.findLastIndex(({ role, content }) => role === 'agent' && content);
  const answer = streaming ? messages[position] : undefined;
  const [progress, setProgress] = useState({ answer, length: 0 });
  const length = progress.answer === answer ? progress.length : 0;
  const writing = !!answer && length < answer.content.length;

  useEffect(() => {
    const next = { answer, length: answer ? length + CHARACTERS_PER_TICK : 0 };
    // When streaming is switched off, this resets the progress, so that the next playback starts anew.
    const timer = writing || !answer ? setTimeout(() => setProgress(next), TICK_MS) : undefined;
    return () => clearTimeout(timer);
  }, [answer, length, writing]);

  return useMemo((): Pick<Recording, 'messages' | 'runPhase'> => {
    if (!writing) return { messages, runPhase: answer ? 'idle' : runPhase };
    const begun = { ...answer, content: answer.content.slice(0, length) };
    return { messages: [...messages.slice(0, position), begun], runPhase: 'streaming_text' };
  }, [messages, runPhase, position, answer, length, writing]);
}
