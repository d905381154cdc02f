/** Where a session's conversation is shown, on every surface. */
export const sessionHref = (sessionId: string) =>
  `/(main)/chat/${encodeURIComponent(sessionId)}` as const;
