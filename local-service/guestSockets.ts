import type { WebSocket } from 'ws';
import { accessCookie, readCookie } from './http/cookies';
import type { SocketRoute } from './sockets';
import type { RoomGuests } from './state/roomGuests';

type Access = NonNullable<ReturnType<RoomGuests['find']>>;

const CLOSE_CODES = { ended: 4401, removed: 4403 };
/** How often the service looks for browsers whose access has ended. */
const CHECK_MS = 50;

/** The sockets of guests' browsers. Each gets the events of one room until the browser's access ends. */
export class GuestSockets {
  private readonly open = new Map<WebSocket, Access>();
  private checks: NodeJS.Timeout | undefined;

  route(guests: RoomGuests): SocketRoute {
    const closeWithoutAccess = (socket: WebSocket, access: Access) => {
      const state = guests.stateOf(access);
      if (state !== 'valid') socket.close(CLOSE_CODES[state]);
    };
    const check = () => {
      for (const [socket, access] of this.open) closeWithoutAccess(socket, access);
    };
    this.checks = setInterval(check, CHECK_MS).unref();
    return {
      path: '/room-browser/events',
      name: 'room-browser.open',
      accept: (socket, query, headers) => {
        const roomId = query.get('roomId') ?? '';
        const access = guests.find(roomId, readCookie(headers, accessCookie(roomId)));
        if (!access) return socket.close(CLOSE_CODES.ended);
        this.open.set(socket, access);
        socket.on('close', () => this.open.delete(socket));
        closeWithoutAccess(socket, access);
      },
    };
  }

  sendEvent(userId: string, event: string, payload: Record<string, unknown>): void {
    for (const [socket, access] of this.open) {
      if (access.userId === userId && access.roomId === payload.roomId) {
        socket.send(JSON.stringify({ event, payload }));
      }
    }
  }

  /** The code 1006 breaks the connections without a close frame. */
  close(code: number): void {
    for (const socket of this.open.keys()) {
      if (code === 1006) socket.terminate();
      else socket.close(code);
    }
  }

  stop(): void {
    clearInterval(this.checks);
  }

  /** The sockets stay open, but nothing is sent or received any more. */
  silence(): void {
    for (const socket of this.open.keys()) socket.pause();
    this.open.clear();
  }
}
