import type { WebSocket } from 'ws';
import { isRecord } from '@/model/value/isRecord';
import type { SocketRoute } from '../sockets';
import type { ServiceState } from '../state/state';

export type VoicePath = '/voice-chief/ws' | '/voice/asr';

export type VoiceFrame = { type: string } & Record<string, unknown>;

/** What the answering side can do with a socket. */
export interface VoiceLine {
  query: URLSearchParams;
  send(frame: VoiceFrame | Uint8Array): void;
  close(code?: number): void;
}

/** The answering side of a socket, which receives the client's frames and sound. */
export interface VoicePartner {
  frame(frame: VoiceFrame): void;
  sound(pcm: Buffer): void;
  closed?(): void;
}

interface Connection {
  path: VoicePath;
  socket: WebSocket;
  frames: VoiceFrame[];
  pcm: Buffer[];
}

/** Five minutes of 40 ms frames. Without a limit, a demo that keeps running would fill the memory. */
const KEPT_SOUND_FRAMES = 7500;

function readFrame(data: Buffer): VoiceFrame | undefined {
  try {
    const frame: unknown = JSON.parse(data.toString());
    return isRecord(frame) && typeof frame.type === 'string' ? (frame as VoiceFrame) : undefined;
  } catch {
    return undefined;
  }
}

const write = (socket: WebSocket, frame: VoiceFrame | Uint8Array) =>
  socket.send(frame instanceof Uint8Array ? frame : JSON.stringify(frame));

/**
 * The sockets of calls and dictation: checks their tokens, records their data, and lets tests control them.
 */
export function createVoiceLines(state: ServiceState) {
  const connections: Connection[] = [];
  const withheld = new Set<string>();
  const of = (path: VoicePath) => connections.filter((connection) => connection.path === path);
  const isOpen = ({ socket }: Connection) => socket.readyState === socket.OPEN;

  const route = (path: VoicePath, answer: (line: VoiceLine) => VoicePartner): SocketRoute => ({
    path,
    name: `WS ${path}`,
    accept(socket, query) {
      try {
        state.accounts.authenticate(`Bearer ${query.get('token')}`);
      } catch {
        socket.close(4401, 'unauthorized');
        return;
      }
      const connection: Connection = { path, socket, frames: [], pcm: [] };
      connections.push(connection);
      const partner = answer({
        query,
        send(frame) {
          if (frame instanceof Uint8Array || !withheld.has(`${path} ${frame.type}`)) {
            write(socket, frame);
          }
        },
        close: (code) => socket.close(code),
      });
      socket.on('message', (data: Buffer, isBinary) => {
        if (isBinary) {
          if (connection.pcm.push(data) > KEPT_SOUND_FRAMES) connection.pcm.shift();
          partner.sound(data);
          return;
        }
        const frame = readFrame(data);
        if (!frame) return;
        connection.frames.push(frame);
        partner.frame(frame);
      });
      socket.on('close', () => partner.closed?.());
    },
  });

  const controls = {
    /** All sockets that were accepted at this path, oldest first, with all that they have sent. */
    voiceSockets: (path: VoicePath) =>
      of(path).map((connection) => ({
        open: isOpen(connection),
        frames: [...connection.frames],
        pcm: [...connection.pcm],
      })),
    sendVoiceFrame(path: VoicePath, frame: VoiceFrame | Uint8Array): void {
      for (const { socket } of of(path).filter(isOpen)) write(socket, frame);
    },
    /** The code 1006 breaks the connections without a close frame. */
    closeVoiceSockets(path: VoicePath, code: number): void {
      for (const { socket } of of(path)) {
        if (code === 1006) socket.terminate();
        else socket.close(code);
      }
    },
    /** Stops sending frames of this type, such as "ready" or "end". */
    withholdVoiceFrames(path: VoicePath, type: string, withhold = true): void {
      if (withhold) withheld.add(`${path} ${type}`);
      else withheld.delete(`${path} ${type}`);
    },
  };

  return { route, controls };
}

export type VoiceLines = ReturnType<typeof createVoiceLines>;
