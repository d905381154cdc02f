/** The address of a session's conversation, on every surface. */
export const sessionHref = (sessionId: string) =>
  `/(main)/chat/${encodeURIComponent(sessionId)}` as const;
