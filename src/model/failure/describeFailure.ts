import { isRecord } from '@/model/value/isRecord';

/** A machine that has not answered has said nothing; the request's number is for the log. */
const TIMED_OUT = /^Request req_\w+ timed out$/;

/**
 * A failure as a person is shown it. The service's text is its answer's body, `{"error":"…"}`, of
 * which only the words are kept. Rules that search the text take `errorMessage` instead.
 */
export function describeFailure(error: unknown, whenSilent = ''): string {
  const text = wordsOf(error).replace(TIMED_OUT, '');
  const body = parse(text);
  return (isRecord(body) ? wordsOf(body) : text) || whenSilent;
}

function wordsOf(value: unknown): string {
  if (typeof value === 'string') return value.trim();
  return isRecord(value) ? wordsOf(value.message) || wordsOf(value.error) : '';
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
