import type { ChatWebViewCommand, ChatWebViewEvent } from '@/chat-page/channel';

const app = () =>
  (window as { ReactNativeWebView?: { postMessage(text: string): void } }).ReactNativeWebView;

/** Whether the document is inside the app. It can also be opened alone. */
export const hasApp = (): boolean => !!app();

export function post(event: ChatWebViewEvent): void {
  app()?.postMessage(JSON.stringify(event));
}

export function listenForCommands(apply: (command: ChatWebViewCommand) => void): void {
  const receive = ({ data, source }: MessageEvent) => {
    // The app's commands have no `source`. Messages from other windows are ignored.
    if (source && source !== window) return;
    const command = typeof data === 'string' ? parse(data) : data;
    if (command?.type) apply(command);
  };
  window.addEventListener('message', receive);
  // Android's web view sends the messages to the document.
  document.addEventListener('message', (event) => receive(event as MessageEvent));
}

function parse(text: string) {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
