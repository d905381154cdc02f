import { expect, test, vi } from 'vitest';
import { createSessionFiles } from '@/desktop/chat/files/sessionFiles';
import { machineWithFiles } from '@/files/testing/machineWithFiles';
import { i18n } from '@/i18n/setup';
import { HOME } from '../../../../local-service/server';

test('without a shell, a window can read the files of a machine only while the machine’s account is signed in', async () => {
  const names = Array.from({ length: 250 }, (_, at) => `many/${at}`);
  const picture = new Uint8Array(300_000).fill(7);
  const { phone, control, machineId } = await machineWithFiles({
    ...Object.fromEntries(names.map((name) => [name, ''])),
    'a.png': picture,
  });
  vi.stubGlobal('vantorelDesktop', { sessionFiles: phone.app.sessionFilesFacet });
  const open = (accountId: string) =>
    createSessionFiles({ accountId, machineId, sessionId: 's1' }, i18n.t);

  const files = open(HOME.userId);
  await files.start();
  const home = files.getState().path;
  expect(home).toMatch(/^\//);
  control.shortenChunks(machineId, 100_000);
  // The connection closes before the first answer.
  control.next('fs.read', { type: 'hang' });
  const opened = files.open({ name: 'a.png', path: `${home}/a.png` });
  await vi.waitFor(() => expect(control.requests('fs.read')).toHaveLength(1));
  control.closeSockets(1006);
  await phone.idle();
  phone.clock.advance(5000);
  await opened;
  expect(files.preview.getState().data).toBe(Buffer.from(picture).toString('base64'));

  await files.list(`${home}/many`);
  expect(files.getState().entries).toHaveLength(200);
  control.clearRequests();
  files.showMore();
  await vi.waitFor(() => expect(files.getState().entries).toHaveLength(250));

  const others = open('somebody');
  await others.list(`${home}/many`);
  expect(others.getState()).toMatchObject({
    entries: [],
    listingError: 'These files belong to another account.',
  });
  expect(control.requests('fs.ls'), 'the first answer contained the whole folder').toEqual([]);
});
