const meta = (name: string, content: string) =>
  Object.assign(document.createElement('meta'), { name, content });

/** Sets the page's title in the browser's tab and history. The returned function restores the old title. */
export function declarePage(title: string): () => void {
  const before = document.title;
  document.title = title;
  return () => {
    document.title = before;
  };
}

/** Tells screen readers and translators the page's language. */
export function declareLanguage(language: string): void {
  if (typeof document !== 'undefined') document.documentElement.lang = language;
}

/** Sets the theme of everything that the browser draws itself, such as scroll bars. */
export function declareColorScheme(scheme: 'light' | 'dark'): void {
  document.documentElement.style.colorScheme = scheme;
}

/**
 * Sets the title of a page whose address contains a secret, and keeps this address from linked sites and
 * search engines. The returned function restores the old title and ends this protection.
 */
export function declarePrivatePage(title: string): () => void {
  const forgetTitle = declarePage(title);
  const rules = [meta('referrer', 'no-referrer'), meta('robots', 'noindex,nofollow,noarchive')];
  document.head.append(...rules);
  return () => {
    forgetTitle();
    for (const rule of rules) rule.remove();
  };
}
