import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Language } from '@/model/text/language';
import { type Control, controlRoutes, createControl, DEMO_PHONE } from './control';
import { addDemoData } from './demo/demoData';
import { HOME_AGENTS } from './demo/installedAgents';
import type { Say } from './demo/say';
import { Faults } from './faults';
import { GuestSockets } from './guestSockets';
import { createApp } from './http/app';
import type { Outbox } from './outbox';
import { Relay } from './relay';
import { RequestLog } from './requestLog';
import { routeSockets } from './sockets';
import { ServiceState } from './state/state';
import { createSpeechRecognition } from './voice/speechRecognition';
import { answerCall } from './voice/voiceChief';
import { createVoiceLines } from './voice/voiceLines';

export interface LocalServiceOptions {
  /** By default, or if 0, a free port is used. */
  port?: number;
  host?: string;
  /** The folder whose files the machine serves. By default, a temporary one. */
  folder?: string;
  /** Adds projects, sessions, rooms and agents to look at, and lets the agents answer slowly. */
  demo?: boolean;
  /** The language of the demo's texts. Chinese by default, like the app. */
  language?: Language;
  /**
   * The address of the app in a browser. If it is set, invitations to rooms lead to this service, which redirects
   * to the app.
   */
  webApp?: string;
  /** Also offers `control` over HTTP, on the loopback address. */
  control?: boolean;
}

export interface LocalService {
  url: string;
  port: number;
  /** The folder that the machine serves. */
  folder: string;
  control: Control;
  close(): Promise<void>;
}

/** Every new service has this account and this machine. */
export const HOME = { userId: 'user_demo', machineId: 'machine_home' } as const;

/** The pause between two pieces of an agent's answer in the demo. Tests run without pauses. */
const DEMO_BEAT_MS = 60;

/**
 * Replaces the remote service and one computer, for development, tests and the demo. Everything is kept
 * in memory, and several services can run side by side.
 */
export async function startLocalService(options: LocalServiceOptions = {}): Promise<LocalService> {
  const { port = 0, host = '127.0.0.1', demo = false } = options;
  const temporary = join(tmpdir(), `vantorel-${randomUUID().slice(0, 8)}`);
  const folder = options.folder ? resolve(options.folder) : join(temporary, 'home');

  const log = new RequestLog();
  const faults = new Faults();
  const relay = new Relay(log, faults);
  const browsers = new GuestSockets();
  const outbox: Outbox = {
    toAccount(...news) {
      relay.toAccount(...news);
      browsers.sendEvent(...news);
    },
    toFollowers: (...news) => relay.toFollowers(...news),
    disconnect: (...whom) => relay.disconnect(...whom),
  };
  const state = new ServiceState({ outbox, folder, beat: demo ? DEMO_BEAT_MS : 0 });
  const account = state.accounts.add(DEMO_PHONE, { id: HOME.userId, name: '林晓' });
  state.addMachine(account, { id: HOME.machineId, name: 'MacBook Pro', ...HOME_AGENTS });
  if (demo) {
    const say: Say = (zh, en) => ({ zh, en })[options.language ?? 'zh'];
    await addDemoData(state, account, HOME.machineId, folder, !options.folder, say);
  }

  const voice = createVoiceLines(state);
  const speech = createSpeechRecognition();
  const control = createControl({ state, relay, browsers, faults, log, voice, speech });
  const app = createApp(state, log, faults);
  if (options.control) controlRoutes(app, control);
  const closeSockets = routeSockets(app.server, log, [
    relay.route(state),
    browsers.route(state.guests),
    voice.route('/voice-chief/ws', answerCall),
    voice.route('/voice/asr', speech.answer),
  ]);
  await app.listen({ port, host });

  const { port: taken } = app.server.address() as AddressInfo;
  if (options.webApp) {
    // This address has to contain "localhost", like that of the page. Cookies from 127.0.0.1 would not reach
    // the page.
    state.webApp = { invitations: `http://localhost:${taken}`, page: options.webApp };
  }
  return {
    url: `http://${host === '0.0.0.0' ? 'localhost' : host}:${taken}`,
    port: taken,
    folder,
    control,
    async close() {
      state.close();
      relay.close();
      browsers.stop();
      closeSockets();
      await app.close();
      await rm(temporary, { recursive: true, force: true });
    },
  };
}
