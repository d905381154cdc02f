/** A browser would keep answers with people's messages on its disk, beyond every sign-out. */
export const notKept: RequestInit = { cache: 'no-store' };
