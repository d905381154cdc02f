const meta = (name: string, content: string) =>
  Object.assign(document.createElement('meta'), { name, content });

/** Names the browser's page, for its tab and its history, until the returned function is called. */
export function declarePage(title: string): () => void {
  const before = document.title;
  document.title = title;
  return () => {
    document.title = before;
  };
}

/** Tells screen readers and translators which language the page speaks. */
export function declareLanguage(language: string): void {
  if (typeof document !== 'undefined') document.documentElement.lang = language;
}

/** For what the browser draws by itself, as scroll bars. */
export function declareColorScheme(scheme: 'light' | 'dark'): void {
  document.documentElement.style.colorScheme = scheme;
}

/**
 * Names the browser's page and keeps its address, which holds a secret, from the sites that it
 * leads to and from search engines. The returned function takes all that back.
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
