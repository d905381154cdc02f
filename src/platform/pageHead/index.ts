const meta = (name: string, content: string) =>
  Object.assign(document.createElement('meta'), { name, content });

/**
 * Names the browser's page and keeps its address, which holds a secret, from the sites that it
 * leads to and from search engines. The returned function takes all that back.
 */
export function declarePrivatePage(title: string): () => void {
  const before = document.title;
  const rules = [meta('referrer', 'no-referrer'), meta('robots', 'noindex,nofollow,noarchive')];
  document.title = title;
  document.head.append(...rules);
  return () => {
    document.title = before;
    for (const rule of rules) rule.remove();
  };
}
