import type { WebSocket } from 'ws';
import type { SocketRoute } from './sockets';
import type { ServiceState } from './state/state';

/** What anybody who makes a sound is understood to say. */
export const DICTATED = '嗯，请帮我看看登录页面为什么打不开，然后补上测试';

/** 200 ms at 16000 Hz. */
const SAMPLES_PER_CHARACTER = 3200;
/** Of 32768; a frame without a louder sample is silence. */
const QUIETEST_SOUND = 300;

/** What one connection has received. */
export interface AsrConnectionLog {
  frames: Record<string, unknown>[];
  /** The length of each binary frame. */
  audioFrameBytes: number[];
  pcmBase64: string;
  isOpen: boolean;
}

type Withheld = 'ready' | 'partial' | 'end';

interface Connection {
  socket: WebSocket;
  frames: Record<string, unknown>[];
  audio: Buffer[];
  samplesOfSound: number;
}

const wordsOf = ({ samplesOfSound }: Connection) =>
  DICTATED.slice(0, Math.ceil(samplesOfSound / SAMPLES_PER_CHARACTER));

function isSound(pcm: Buffer): boolean {
  for (let at = 0; at + 1 < pcm.length; at += 2) {
    if (Math.abs(pcm.readInt16LE(at)) >= QUIETEST_SOUND) return true;
  }
  return false;
}

/** The speech recognition: the longer the sound, the more of one sentence it has heard. */
export function createSpeechRecognition({ accounts }: ServiceState) {
  const connections: Connection[] = [];
  let withheld: Withheld[] = [];
  const open = () => connections.filter(({ socket }) => socket.readyState === socket.OPEN);
  const send = ({ socket }: Connection, frame: object) => socket.send(JSON.stringify(frame));

  function hear(connection: Connection, pcm: Buffer): void {
    connection.audio.push(pcm);
    const before = wordsOf(connection);
    if (isSound(pcm)) connection.samplesOfSound += pcm.length / 2;
    const text = wordsOf(connection);
    if (text !== before && !withheld.includes('partial')) {
      send(connection, { type: 'partial', text });
    }
  }

  function answer(connection: Connection, frame: Record<string, unknown>): void {
    connection.frames.push(frame);
    if (frame.type === 'ping') send(connection, { type: 'pong' });
    if (frame.type === 'start' && !withheld.includes('ready')) send(connection, { type: 'ready' });
    if (frame.type === 'stop' && !withheld.includes('end')) {
      const text = wordsOf(connection);
      if (text) send(connection, { type: 'final', text, index: 0 });
      send(connection, { type: 'end', transcript: text });
    }
  }

  const route: SocketRoute = {
    path: '/voice/asr',
    name: 'asr.open',
    accept(socket, query) {
      try {
        accounts.authenticate(`Bearer ${query.get('token')}`);
      } catch {
        socket.close(4001, 'auth_required');
        return;
      }
      const connection: Connection = { socket, frames: [], audio: [], samplesOfSound: 0 };
      connections.push(connection);
      socket.on('message', (data, isBinary) => {
        try {
          if (isBinary) hear(connection, data as Buffer);
          else answer(connection, { ...JSON.parse(String(data)) });
        } catch {
          send(connection, { type: 'error', code: 'bad_frame', message: 'Unreadable frame' });
        }
      });
    },
  };

  const controls = {
    /** Every connection to the speech recognition that was let in, oldest first. */
    asrConnections: (): AsrConnectionLog[] =>
      connections.map(({ socket, frames, audio }) => ({
        frames,
        audioFrameBytes: audio.map(({ length }) => length),
        pcmBase64: Buffer.concat(audio).toString('base64'),
        isOpen: socket.readyState === socket.OPEN,
      })),
    sendAsrFrame(frame: object): void {
      for (const connection of open()) send(connection, frame);
    },
    /** 1006 breaks the connections without a close frame. */
    closeAsrSockets(code: number, reason = ''): void {
      for (const { socket } of open()) {
        if (code === 1006) socket.terminate();
        else socket.close(code, reason);
      }
    },
    /** From now on these frames are not sent by themselves; without "end" there is no "final". */
    withholdAsrFrames(...types: Withheld[]): void {
      withheld = types;
    },
  };

  return { route, controls };
}
