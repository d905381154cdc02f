/**
 * Names the browser's page and keeps its address, which holds a secret, from the sites that it
 * leads to. The returned function takes both back.
 */
export function declarePrivatePage(title: string): () => void {
  const before = document.title;
  const policy = Object.assign(document.createElement('meta'), {
    name: 'referrer',
    content: 'no-referrer',
  });
  document.title = title;
  document.head.append(policy);
  return () => {
    document.title = before;
    policy.remove();
  };
}
