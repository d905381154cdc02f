import type { IncomingHttpHeaders } from 'node:http';
import type { FastifyReply } from 'fastify';

export function readCookie({ cookie = '' }: IncomingHttpHeaders, name: string): string | undefined {
  const entry = cookie.split(/;\s*/).find((one) => one.startsWith(`${name}=`));
  return entry && decodeURIComponent(entry.slice(name.length + 1));
}

/** Sets a cookie that the page's scripts can't read. With 0 `seconds`, the cookie is deleted. */
export function setCookie(reply: FastifyReply, name: string, value: string, seconds: number): void {
  const cookie = `${name}=${encodeURIComponent(value)}`;
  reply.header('set-cookie', `${cookie}; Max-Age=${seconds}; Path=/; HttpOnly; SameSite=Lax`);
}

/** One cookie for each room. The id is encoded, since a cookie's name may not contain all characters. */
export const accessCookie = (roomId: string): string =>
  `vantorel_room_${Buffer.from(roomId).toString('base64url')}`;
