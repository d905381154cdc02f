import { CHAT_SHORTCUTS, type ChatShortcut } from '@/chat-page/channel';
import { post } from '@/chat-page/page/bridge';
import { matchesShortcut } from '@/model/screen/keyboardShortcut';

/** The app sees neither the keys that are pressed in here nor what is selected. */
export function watchKeys(): void {
  const tellSelection = () =>
    post({ type: 'selection', text: document.getSelection()?.toString() ?? '' });
  addEventListener('blur', tellSelection);

  document.addEventListener('keydown', (event) => {
    const names = Object.keys(CHAT_SHORTCUTS) as ChatShortcut[];
    const shortcut = names.find((name) => matchesShortcut(event, CHAT_SHORTCUTS[name]));
    if (!shortcut) return;
    event.preventDefault();
    tellSelection();
    post({ type: 'shortcut', shortcut });
  });
}
