/** How long a text that has come back into a field may go unseen by somebody who is typing. */
export const NOTICED_AFTER_MS = 1000;

/**
 * What a field reports just after a message has come back into it. A phone's field may not have shown
 * that yet, and then tells only of what stood there `before`. Whoever goes on typing in an empty one
 * has not seen it either, and writes another message.
 */
export function typedAtReturn(reported: string, text: string, before: string): string {
  if (reported && text.startsWith(reported)) return reported;
  if (reported.startsWith(text)) {
    return before ? reported : `${text}\n${reported.slice(text.length).trimStart()}`;
  }
  if (reported.startsWith(before)) {
    return `${text}${before ? '' : '\n'}${reported.slice(before.length)}`;
  }
  if (before.startsWith(reported)) {
    return text.slice(0, text.length - (before.length - reported.length));
  }
  return reported;
}
