import type { IncomingHttpHeaders } from 'node:http';
import type { FastifyReply } from 'fastify';

export function readCookie({ cookie = '' }: IncomingHttpHeaders, name: string): string | undefined {
  const entry = cookie.split(/;\s*/).find((one) => one.startsWith(`${name}=`));
  return entry && decodeURIComponent(entry.slice(name.length + 1));
}

/** Out of reach for the page's scripts. 0 seconds take it back. */
export function setCookie(reply: FastifyReply, name: string, value: string, seconds: number): void {
  const cookie = `${name}=${encodeURIComponent(value)}`;
  reply.header('set-cookie', `${cookie}; Max-Age=${seconds}; Path=/; HttpOnly; SameSite=Lax`);
}

/** Each room has a cookie of its own, and an id may hold signs that a cookie's name may not. */
export const accessCookie = (roomId: string): string =>
  `vantorel_room_${Buffer.from(roomId).toString('base64url')}`;
