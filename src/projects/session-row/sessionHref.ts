export const sessionHref = (sessionId: string) =>
  `/(main)/chat/${encodeURIComponent(sessionId)}` as const;
