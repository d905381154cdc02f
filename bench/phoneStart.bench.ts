/*
 * Compares how long a phone takes from a restart to its first project with 50 and with 5,000
 * stored sessions. Each phone has a local service of its own and is filled completely before the
 * first start is timed. The timed starts then alternate between the two phones, so a change in the
 * computer's speed touches both. Their medians go into the report, where the fuller phone may take
 * at most 1.5 times as long.
 */
import { setImmediate as nextTurn, setTimeout as pause } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { openPhone } from '../e2e/phone/openPhone';
import type { Phone } from '../e2e/phone/phone';
import { chromiumPath } from '../e2e/support/app';
import { HOME, startLocalService } from '../local-service/server';
import { median, report } from './report';

const FEW = 50;
const MANY = 5000;
const PROJECTS = 25;
const STARTS = 9;

/** A phone that has stored `count` sessions, of which `FEW` are unread. */
async function phoneWith(count: number) {
  const service = await startLocalService();
  onTestFinished(service.close);
  for (let index = 0; index < count; index += 1) {
    const id = `s${index}`;
    // With 5,000 sessions each 100th is unread, with 50 each one is, so both phones show the same
    // number. `count` has to be a multiple of `FEW`, or `timeStart` waits for a number that the
    // tab doesn't show.
    const manualUnread = index % (count / FEW) === 0;
    const userState = { sessionId: id, userId: HOME.userId, manualUnread };
    const payload = 'Please look into the build that failed last night.';
    const workDir = `project${index % PROJECTS}`;
    service.control.addSession({ ...HOME, id, workDir, title: `Task ${index}`, userState }, [
      { role: 'user', ts: Date.now() - index * 60_000, payload },
    ]);
  }
  const browser = await chromium.launch({ executablePath: chromiumPath });
  onTestFinished(() => browser.close());
  const phone = await openPhone('android', browser, { signedIn: true, service });
  onTestFinished(phone.close);
  await phone.press('root-tab-projects');
  const fetched = () => service.control.requests('session.history.sync').length;
  await expect.poll(fetched, { timeout: 400_000, interval: 1000 }).toBeGreaterThanOrEqual(count);
  await pause(2000);
  return phone;
}

/** The time from the app's start to its first project. */
async function timeStart(phone: Phone): Promise<number> {
  const began = performance.now();
  await phone.restart();
  // Gives up one turn of the event loop between two looks, so other work can go on and the time
  // isn't rounded up to a polling interval.
  while (phone.find('project-row').length === 0) await nextTurn();
  // Read before the waits below, which let this start finish before the other phone's begins.
  const took = performance.now() - began;
  // The start has ended when the tab shows the number of unread sessions.
  await phone.until(() => phone.find('root-tab-projects')[0]?.text.endsWith(`${FEW}`));
  await pause(1000);
  return took;
}

test('the start of a phone', { timeout: 600_000 }, async () => {
  const phones = [await phoneWith(FEW), await phoneWith(MANY)] as const;
  const times: [few: number, many: number][] = [];
  for (let start = 0; start < STARTS; start += 1) {
    times.push([await timeStart(phones[0]), await timeStart(phones[1])]);
  }
  const few = median(times.map(([time]) => time));
  const many = median(times.map(([, time]) => time));
  report('The start of a phone, whose script engine compiles nothing while the app runs', [
    {
      what: 'From the start of the app to the first project',
      result: `${few.toFixed(0)} ms with ${FEW} sessions, ${many.toFixed(0)} ms with ${MANY}`,
      aim: 'at most 1.5 times as long',
      reached: many <= 1.5 * few,
    },
  ]);
});
