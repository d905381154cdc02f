import { useState } from 'react';

/**
 * Returns a key for the element that shows a page. Each document and each restart gets a new element:
 * Android can't reuse a web view whose process has ended, and a browser would add every document of a
 * reused frame to its history.
 */
export function useFrameKey(html: string, onGone?: () => void) {
  const [life, setLife] = useState({ html, key: 0 });
  if (life.html !== html) setLife({ html, key: life.key + 1 });

  const restart = () => {
    onGone?.();
    setLife((ended) => ({ ...ended, key: ended.key + 1 }));
  };
  return { key: life.key, restart };
}
