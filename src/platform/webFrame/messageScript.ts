/**
 * Returns a script that passes a text to a web view's page as a "message" event. The event's `source` is the page's own
 * window, and no frame inside the page can send such an event.
 */
export function messageScript(text: string): string {
  // Escapes two characters that older engines read as the end of a line, even inside a string.
  const literal = JSON.stringify(text)
    .replace(/\u2028/g, '\\u2028')
    .replace(/\u2029/g, '\\u2029');
  return `window.dispatchEvent(new MessageEvent('message',{data:${literal},source:window}));true;`;
}
