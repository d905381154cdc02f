import { post } from '@/chat-page/page/bridge';
import { APP_SHORTCUTS, matchesShortcut } from '@/model/screen/keyboardShortcut';

/** The app sees neither the keys that are pressed in here nor what is selected. */
export function watchKeys(drawMarked: () => void): void {
  function tellSelection(): void {
    drawMarked();
    post({ type: 'selection', text: document.getSelection()?.toString() ?? '' });
  }
  addEventListener('blur', tellSelection);

  document.addEventListener('keydown', (event) => {
    const { key, metaKey, ctrlKey, shiftKey, altKey } = event;
    // The rest scrolls the conversation or moves the focus in it.
    if (key !== 'Escape' && (key.length > 1 || !(metaKey || ctrlKey))) return;
    if (Object.values(APP_SHORTCUTS).some((shortcut) => matchesShortcut(event, shortcut))) {
      event.preventDefault();
    }
    if (matchesShortcut(event, APP_SHORTCUTS.copy)) tellSelection();
    post({ type: 'keyPress', press: { key, metaKey, ctrlKey, shiftKey, altKey } });
  });
}
