import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { phoneRoutes } from '@/routeTables/phone';
import { HOME } from '../../local-service/server';
import { routesOf, urlOf } from '../support/routeUrls';
import type { Phone, PhonePlatform } from './phone';
import { phones } from './phones';

/** Enough for fifty screens on a busy computer. */
const TIMEOUT = 300_000;

/** Parameters for all screens, with values from the demo account. */
const PARAMS: Record<string, string> = {
  machineId: HOME.machineId,
  sessionId: 'sess_login',
  agentId: 'agent_helper',
  roomId: 'room_launch',
  path: 'README.md',
  token: 'no-such-invitation',
  intentId: 'no-such-sign-in',
};

/** Routes that redirect, at once or after a request to the service. */
const LEADS_TO: Record<string, string> = {
  index: '(main)/index',
  desktop: '(main)/index',
  docs: '(main)/index',
  landing: '(main)/index',
  '(auth)/login': '(main)/index',
  'account-security': '(main)/profile',
  '(main)/organizations': '(main)/profile',
  privacy: '(main)/spaces/index',
  support: '(main)/spaces/index',
  'notification-open': '(main)/room-workspace',
  'spaces/[roomId]': '(main)/room-workspace',
  '(main)/room-join': '(main)/room-workspace',
  '(main)/spaces/agents': '(main)/spaces/details',
  '(main)/spaces/browser-sessions': '(main)/spaces/details',
  '(main)/spaces/open-on-computer': '(main)/spaces/invite',
};

const routes = routesOf(phoneRoutes);

/** Waits until the screen has drawn its loaded data. */
async function waitUntilDrawn(phone: Phone) {
  for (let seen = '', rounds = 0; rounds < 3; rounds++) {
    const now = phone
      .find(/./)
      .map(({ text }) => text)
      .join();
    if (now !== seen) [seen, rounds] = [now, 0];
    await pause(40);
  }
}

/** The longest journey. Each platform has its own file for it, so that both run at the same time. */
export function walkAllRoutes(platform: PhonePlatform) {
  const openPhone = phones();

  test(`${platform}: every route draws its screen, without a fault`, {
    timeout: TIMEOUT,
  }, async () => {
    const phone = await openPhone(platform, { signedIn: true, demo: true });
    const workDir = phone.control.session('sess_login')?.workDir ?? '';
    const urls = routes.map((route) => [route, urlOf(route, { ...PARAMS, workDir })] as const);
    await phone.see('root-tab-bar');
    const faults: string[] = [];
    for (const [route, url] of urls) {
      phone.openUrl(url);
      const screen = LEADS_TO[route] ?? route;
      await phone.until(() => phone.route() === screen, `${route} shows ${screen}`);
      await waitUntilDrawn(phone);
      faults.push(...phone.takeFaults().map((fault) => `${route}: ${fault}`));
    }
    expect(faults.join('\n\n')).toBe('');
  });
}
