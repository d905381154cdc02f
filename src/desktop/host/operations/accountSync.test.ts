import { expect, test } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';

test('`account.reconcile` fails while the service gives no answer', async () => {
  const { phone, control } = await startWorld({ manualClock: true });
  await phone.signIn();
  await phone.idle();
  const reconcile = async () => phone.app.desktopHost.syncCommands['account.reconcile']?.();
  control.next('GET /projects', { type: 'refuse', status: 503 });
  await expect(reconcile()).rejects.toMatchObject({ code: 'NETWORK_UNAVAILABLE' });
  await reconcile();
});
