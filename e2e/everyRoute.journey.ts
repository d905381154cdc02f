import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { en } from '@/i18n/en';
import { zh } from '@/i18n/zh';
import type { Surface } from '@/platform/surface';
import { browserRoutes } from '@/routeTables/browser';
import type { RouteTable } from '@/routeTables/context';
import { desktopRoutes } from '@/routeTables/desktop';
import { phoneRoutes } from '@/routeTables/phone';
import { HOME, startLocalService } from '../local-service/server';
import { surfaceApp } from './support/app';
import { replacePublicSite } from './support/publicSite';
import { recordTexts } from './support/recordTexts';
import { serviceLine } from './support/serviceLine';

// Only the names of the routes are needed here. Node can't load what draws a page.
vi.mock('@/web/frame/lazyPage', () => ({ lazyPage: () => () => null }));

/** Examples for the variable parts of an address. The ids exist in the demo account. */
const examples: Record<string, string> = {
  agentId: 'agent_writer',
  intentId: 'demo-computer',
  machineId: HOME.machineId,
  roomId: 'room_launch',
  sessionId: 'sess_login',
  token: 'an-invitation',
};

function addressOf(route: string): string {
  const path = route
    .replace(/\([^)]*\)\/|\/?index$/g, '')
    .replace('+not-found', 'no/such/page')
    .replace(/\[(\w+)\]/g, (_, name) => {
      const example = examples[name];
      if (!example) throw new Error(`The route "${route}" needs an example of its "${name}"`);
      return example;
    });
  return `/${path}`;
}

/** Texts that say that something doesn't exist. Nobody can know that before the service has answered. */
const denials = [
  'agents_empty',
  'agents_no_conversations',
  'agents_project_required',
  'agents_room_add_empty',
  'agents_runtime_machine_unselected',
  'chat_not_found',
  'desktop_first_use_title',
  'desktop_machine_no_projects',
  'desktop_machine_projects_count',
  'desktop_machine_summary',
  'desktop_machine_summary_compact',
  'machine_agent_none_installed',
  'machine_not_found',
  'machine_share_people_empty',
  'machines_online_summary',
  'no_machines',
  'no_projects_hint',
  'room_workspace_no_agents',
  'spaces_empty_title',
  'spaces_latest_message_empty',
  'spaces_my_agents_empty',
  'spaces_public_readonly',
  'spaces_requests_empty',
  'untitled_conversation',
] as const;
const denied = denials
  .flatMap((key) => [zh[key], en[key]])
  .map((text) => text.replace(/\{\{\w+\}\}/g, '0'));

/**
 * Whether a line contains an identifier of the protocol or of the system, such as an error code. Lines that
 * begin with "{" don't count, because a guide shows such objects on purpose.
 */
const isCode = (line: string) =>
  /\b[a-z]+_\w+|\bE[A-Z]{4,}\b|^\w*Error\b|\[object /.test(line) && !line.startsWith('{');

const chinese = new Set<string>(Object.values(zh));
const english = new Set<string>(Object.values(en).filter((text) => !chinese.has(text)));

function faultOf(line: string): string | undefined {
  if (denied.some((text) => line.includes(text))) return 'says what nobody knows';
  if (isCode(line)) return 'shows a code';
  return english.has(line) ? 'speaks English' : undefined;
}

/** Waits until the app has drawn something or has opened the public site. */
const waitUntilDrawn = (page: Page) =>
  page.waitForFunction(
    () =>
      location.protocol === 'https:' ||
      !!document.querySelector('#root :is([data-testid], [role])'),
    undefined,
    { polling: 100, timeout: 60_000 },
  );

/**
 * Waits until all spinners are gone and the page has a text or a button between its bars. An address
 * that opens the public site is done.
 */
const waitForContent = (page: Page) =>
  page.waitForFunction(
    () => {
      if (location.protocol === 'https:') return true;
      const shown = [...document.querySelectorAll('#root *')].filter((element) =>
        element.checkVisibility({ opacityProperty: true }),
      );
      const sidebar = innerWidth > 800 ? 300 : 0;
      const isBetweenBars = (element: Element) => {
        const { left, top, width, height } = element.getBoundingClientRect();
        const middle = top + height / 2;
        return left + width / 2 > sidebar && middle > 64 && middle < innerHeight - 64;
      };
      const isOfUse = (element: Element) =>
        element.matches('button, a, input, textarea') ||
        [...element.childNodes].some((node) => node instanceof Text && node.data.trim().length > 1);
      return (
        shown.every((element) => element.role !== 'progressbar') &&
        shown.some((element) => isOfUse(element) && isBetweenBars(element))
      );
    },
    undefined,
    { polling: 200 },
  );

/** Pages mostly wait, so several are open at the same time. */
const AT_ONCE = 5;
/** Long enough to read the database, and for texts that are shown without an answer of the service. */
const SILENCE_MS = 800;

const surfaces: [Surface, RouteTable, ReturnType<typeof surfaceApp>][] = [
  ['phone', phoneRoutes, surfaceApp('phone')],
  ['desktop', desktopRoutes, surfaceApp('desktop')],
  ['browser', browserRoutes, surfaceApp('browser')],
];

test.each(surfaces)(
  'on a new device, no address of the %s shows a false text or an empty page',
  { timeout: 240_000 },
  async (surface, table, openApp) => {
    const service = await startLocalService({ demo: true, control: true });
    const routes = Object.keys(table).filter((route) => !route.endsWith('_layout'));
    const addresses = routes.map(addressOf);
    const queue = addresses.values();
    const query = new URLSearchParams({
      machineId: HOME.machineId,
      roomId: 'room_launch',
      agentIdentityId: 'agent_writer',
      workDir: service.control.session('sess_login')?.workDir ?? '',
      path: 'src/login.ts',
      name: 'login.ts',
    });
    const faults: string[] = [];

    /** Opens one address of the queue after another. The service never answers, so the device stays new. */
    async function walk() {
      const line = await serviceLine(service);
      line.setState('silent');
      const signedIn = surface !== 'browser';
      const arrange = async (_: unknown, page: Page) => {
        await recordTexts(page);
        await replacePublicSite(page);
      };
      const { page, url } = await openApp({ service: line.service, signedIn, arrange });
      for (const address of queue) {
        line.setState('silent');
        await page.goto(`${url}${address}?${query}`, { waitUntil: 'commit' });
        await waitUntilDrawn(page).catch(() => faults.push(`${address} stays white`));
        // An address that only redirects is checked at its target.
        const place = new URL(page.url()).pathname;
        if (place !== address && addresses.includes(place)) continue;
        await pause(SILENCE_MS);
        line.setState('broken');
        await waitForContent(page).catch(() => faults.push(`${address} ends in nothing`));
        for (const [text, ms] of Object.entries(await page.evaluate(() => shownLines))) {
          const fault = faultOf(text);
          if (fault) faults.push(`${address} ${fault} after ${ms} ms: ${text}`);
        }
      }
      line.close();
    }

    await Promise.all(Array.from({ length: AT_ONCE }, walk));
    await service.close();
    expect(faults).toEqual([]);
  },
);
