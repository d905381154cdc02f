import { post } from '@/chat-page/page/bridge';
import { all, closest, rowOf } from '@/chat-page/page/dom';
import { getOpenableExternalUrl } from '@/chat-page/page/input/links';
import { strayed, watchTouches } from '@/chat-page/page/input/touches';
import { WORKER_SESSION_URL_PREFIX } from '@/chat-page/workerSessionLinks';
import { isLocalResourceHref, normalizeLocalResourceHref } from '@/model/message/localResource';

const IMAGE_LONG_PRESS_MS = 500;
/**
 * Some web views send a click after a touch that has already opened a worker's session. Clicks on the card
 * within this time are ignored.
 */
const GHOST_CLICK_MS = 700;

const PICTURE = '[data-resource-path][data-resource-kind="image"]';
const ANY_IMAGE = `${PICTURE}, .resource-pill-image`;
const WORKER_LINK = `a[href^="${WORKER_SESSION_URL_PREFIX}"]`;
const CONTROL = 'a, button, details, input, textarea';

/**
 * Reports presses on links, files, images and unsent messages to the app. The page itself opens nothing.
 */
export function watchPresses(container: HTMLElement): void {
  let longPressTimer: ReturnType<typeof setTimeout> | undefined;
  let longPressed = false;
  let cardPressedAt = Number.NEGATIVE_INFINITY;

  const cancelLongPress = () => clearTimeout(longPressTimer);

  // For a long press, Android also sends a "contextmenu" event. The two count as one press.
  let touching = false;
  function longPress(picture: HTMLElement): void {
    cancelLongPress();
    if (!(touching && longPressed))
      post({ type: 'imageLongPress', path: picture.dataset.resourcePath ?? '' });
    // After a finger's long press, the next click is ignored. After a right click, there is none to ignore.
    longPressed = touching;
  }

  watchTouches(container, (target, start) => {
    longPressed = false;
    cancelLongPress();
    const picture = closest(target, PICTURE);
    if (picture) {
      touching = true;
      longPressTimer = setTimeout(() => longPress(picture), IMAGE_LONG_PRESS_MS);
      return {
        move: cancelLongPress,
        end(event) {
          touching = false;
          cancelLongPress();
          // Without this, lifting the finger would also press the menu that the app has opened above this
          // page.
          if (longPressed && event.cancelable) event.preventDefault();
        },
      };
    }

    const card = closest(target, '.worker-session-card');
    if (!card) return undefined;
    let moved = false;
    return {
      move(point) {
        moved ||= strayed(start, point);
      },
      end(event, point) {
        if (event.type !== 'touchend' || moved || strayed(start, point)) return;
        if (event.cancelable) event.preventDefault();
        cardPressedAt = performance.now();
        pressLink(card);
      },
    };
  });

  container.addEventListener('contextmenu', (event) => {
    const picture = closest(event.target, PICTURE);
    if (!picture) return;
    event.preventDefault();
    longPress(picture);
  });

  container.addEventListener('click', (event) => {
    const pressed = closest(event.target, '[data-resource-path], a[href]');
    if (!pressed) {
      pressRow(event.target);
      return;
    }
    event.preventDefault();
    const isGhost =
      pressed.matches('.worker-session-card') && performance.now() - cardPressedAt < GHOST_CLICK_MS;
    if (isGhost || longPressed) longPressed = false;
    else if (pressed.dataset.resourcePath) pressResource(pressed, pressed.dataset.resourcePath);
    else pressLink(pressed);
  });
}

/** Marks the rows that open a worker's session wherever they are pressed. */
export function markWorkerRows(root: HTMLElement): void {
  for (const link of all(root, WORKER_LINK)) rowOf(link)?.classList.add('worker-session-message');
}

function pressResource(element: HTMLElement, path: string): void {
  const row = element.matches(ANY_IMAGE) ? rowOf(element) : null;
  const paths = row && all(row, ANY_IMAGE).flatMap(({ dataset }) => dataset.resourcePath ?? []);
  post({ type: 'resourcePress', path, imagePaths: paths ? [...new Set(paths)] : undefined });
}

function pressLink(link: HTMLElement): void {
  const href = link.getAttribute('href') ?? '';
  if (isLocalResourceHref(href)) {
    post({ type: 'resourcePress', path: normalizeLocalResourceHref(href) });
    return;
  }
  const url = link.matches(WORKER_LINK)
    ? href
    : getOpenableExternalUrl(link as HTMLAnchorElement, href);
  if (url) post({ type: 'linkPress', url });
}

function pressRow(target: EventTarget | null): void {
  const row = rowOf(target);
  const workerLink = row?.querySelector<HTMLElement>(WORKER_LINK);
  const messageId = row?.dataset.id;
  if (messageId && closest(target, '[data-resend]')) post({ type: 'resend', messageId });
  else if (workerLink && !row?.contains(closest(target, CONTROL))) pressLink(workerLink);
}
