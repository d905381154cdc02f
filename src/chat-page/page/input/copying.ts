import type { ChatWebViewEvent } from '@/chat-page/channel';
import { isOnPhone, post } from '@/chat-page/page/bridge';
import type { Conversation } from '@/chat-page/page/conversation';
import { clamp, closest } from '@/chat-page/page/dom';
import { type Point, strayed, watchTouches } from '@/chat-page/page/input/touches';
import { codeBlockText } from '@/chat-page/page/markdown/codeBlocks';
import { displayText } from '@/chat-page/page/message/messageText';
import { pageText } from '@/chat-page/page/texts';

const LONG_PRESS_MS = 450;
const CLOSE_AFTER_COPY_MS = 500;
const CONFIRMATION_MS = 2000;
const SCREEN_MARGIN_PX = 8;
const FINGER_GAP_PX = 12;

const OPEN = 'msg-actions-open';
const MESSAGE_BUTTON = '.msg-copy-btn';

/**
 * Copies code and whole messages. A long press on text selects it, as everywhere in the system. A long
 * press beside the text shows the message's copy button at the finger.
 */
export function watchCopying(conversation: Conversation): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let longPressed = false;
  const cancel = () => clearTimeout(timer);

  watchTouches(document, (target, start) => {
    // Reset `longPressed` here too, since not every long press ends in a click.
    longPressed = false;
    cancel();
    const row = closest(target, '.msg-row');
    if (!row?.querySelector(MESSAGE_BUTTON) || closest(target, '.md')) {
      closeMessageActions();
      return undefined;
    }
    timer = setTimeout(() => {
      longPressed = true;
      openMessageActions(row, start);
    }, LONG_PRESS_MS);
    return {
      move(point) {
        if (strayed(start, point)) cancel();
      },
      end: cancel,
    };
  });

  document.addEventListener(
    'click',
    (event) => {
      const endsLongPress = longPressed;
      longPressed = false;
      if (!closest(event.target, MESSAGE_BUTTON)) {
        // Lifting the finger after a long press is no press on what lies below it.
        if (endsLongPress) {
          event.preventDefault();
          event.stopPropagation();
          return;
        }
        closeMessageActions();
      }
      const button = closest(
        event.target,
        `${MESSAGE_BUTTON}, .delivery-copy-btn, .code-block-copy`,
      );
      if (button?.matches('.code-block-copy')) copyCode(button);
      else if (button) copyMessage(button, conversation);
    },
    true,
  );
}

function openMessageActions(row: HTMLElement, finger: Point): void {
  closeMessageActions();
  const button = row.querySelector<HTMLElement>(MESSAGE_BUTTON);
  if (!button) return;
  row.classList.add(OPEN);

  const { width, height } = button.getBoundingClientRect();
  const screen = window.visualViewport ?? {
    offsetLeft: 0,
    offsetTop: 0,
    width: window.innerWidth,
    height: window.innerHeight,
  };
  const within = (wanted: number, size: number, from: number, room: number) =>
    `${Math.round(clamp(wanted, from + SCREEN_MARGIN_PX, from + room - size - SCREEN_MARGIN_PX))}px`;
  const above = finger.y - height - FINGER_GAP_PX;
  const top = above < screen.offsetTop + SCREEN_MARGIN_PX ? finger.y + FINGER_GAP_PX : above;
  button.style.left = within(finger.x - width / 2, width, screen.offsetLeft, screen.width);
  button.style.top = within(top, height, screen.offsetTop, screen.height);
  button.style.right = 'auto';
}

function closeMessageActions(): void {
  document.querySelector(`.${OPEN}`)?.classList.remove(OPEN);
}

function copyCode(button: HTMLElement): void {
  const code =
    codeBlockText(button.dataset.codeId ?? '') ??
    button.closest('.code-block-wrap')?.querySelector('code')?.textContent ??
    '';
  copy(code, { type: 'copyCode', code });
  confirmOn(button);
}

function copyMessage(button: HTMLElement, conversation: Conversation): void {
  // A reply may have grown since its button was drawn, so copy the current text.
  const message = button.matches(MESSAGE_BUTTON) && conversation.find(button.dataset.msgId);
  const text = message ? displayText(message) : (button.dataset.copyText ?? '');
  if (!text.trim()) return;
  copy(text, { type: 'copyMessage', text });
  confirmOn(button);
  setTimeout(closeMessageActions, CLOSE_AFTER_COPY_MS);
}

/**
 * On a phone, the app copies. In a browser, the page tries first, because Safari allows copying only to the frame that
 * was pressed. Most other browsers refuse this to a frame, so the app around the page copies there.
 */
function copy(text: string, request: ChatWebViewEvent): void {
  const clipboard = text && !isOnPhone() ? navigator.clipboard : undefined;
  if (clipboard) clipboard.writeText(text).catch(() => post(request));
  else post(request);
}

function confirmOn(button: HTMLElement): void {
  const label = button.dataset.copyLabel ?? button.textContent ?? '';
  button.dataset.copyLabel = label;
  button.textContent = `✓ ${pageText('copied')}`;
  setTimeout(() => {
    button.textContent = label;
  }, CONFIRMATION_MS);
}
