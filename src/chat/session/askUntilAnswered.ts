import { backoff } from '@/model/async/backoff';
import { currentOnly } from '@/model/async/currentOnly';
import { isRefusal } from '@/model/failure/apiErrorStatus';

export const FETCH_RETRY = { baseMs: 2000, maxMs: 30_000 };

/** Whether a repeated request would only be refused again. */
export const isFinal = (error: unknown): boolean =>
  isRefusal(error, 'NOT_FOUND') || isRefusal(error, 'FORBIDDEN');

/**
 * Repeats a request after growing pauses until it is answered or refused, or until the returned function
 * is called.
 */
export function askUntilAnswered<Answer>(
  question: (isWanted: () => boolean) => Promise<Answer>,
  onAnswer: (answer: Answer) => void,
  onFailure: () => void,
): () => void {
  const questions = currentOnly();
  const isWanted = questions.begin();
  let nextTry: ReturnType<typeof setTimeout> | undefined;

  async function attempt(failures: number): Promise<void> {
    try {
      const answer = await question(isWanted);
      if (isWanted()) onAnswer(answer);
    } catch (error) {
      if (!isWanted()) return;
      onFailure();
      if (isFinal(error)) return;
      nextTry = setTimeout(() => attempt(failures + 1), backoff(failures, FETCH_RETRY));
    }
  }

  void attempt(0);
  return () => {
    questions.cancel();
    clearTimeout(nextTry);
  };
}
