import { post } from '@/chat-page/page/bridge';
import { all, rowOf } from '@/chat-page/page/dom';

const NEAR_SCREEN = '320px 0px';

/** Requests the preview of an image once, when its placeholder comes near the screen. */
export function createImagePreviews(scrollRoot: HTMLElement) {
  const askedPaths = new Map<string, Set<string>>();

  function ask(placeholder: HTMLElement): void {
    const messageId = rowOf(placeholder)?.dataset.id;
    const { resourcePath: path, resourceName: name = '', resourceMime } = placeholder.dataset;
    if (!messageId || !path) return;
    const asked = askedPaths.get(messageId) ?? new Set();
    if (asked.has(path)) return;
    askedPaths.set(messageId, asked.add(path));
    const mimeType = resourceMime || 'image/png';
    post({ type: 'attachmentPreviewRequest', messageId, path, name, mimeType });
  }

  const observer = new IntersectionObserver(
    (sightings) => {
      for (const { target, isIntersecting } of sightings) {
        if (isIntersecting) ask(target as HTMLElement);
      }
    },
    { root: scrollRoot, rootMargin: NEAR_SCREEN },
  );

  return {
    /** Watches the placeholders that are in the document now, and no others. */
    watch(): void {
      observer.disconnect();
      for (const placeholder of all(scrollRoot, '.attachment-image-placeholder')) {
        observer.observe(placeholder);
      }
    },
    /** Lets previews be requested again: those of one message, or all if no id is given. */
    forget(messageId?: string): void {
      if (messageId === undefined) askedPaths.clear();
      else askedPaths.delete(messageId);
    },
  };
}
