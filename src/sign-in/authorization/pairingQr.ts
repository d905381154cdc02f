import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { createPairingQr, pollPairingQr } from '@/service/sign-in/deviceAuthorization';

/** While the code is being created, there is neither a text nor a failure. */
export interface PairingQrState {
  text: string;
  failure: 'device_auth_expired' | 'device_auth_unavailable' | null;
}

const POLL_PAUSE_MS = 2000;

/** Shows a QR code with which a signed-in phone approves the computer, and waits for the approval. */
export function watchPairingQr(intentId: string, onApproved: () => void) {
  const store = createStore<PairingQrState>()(() => ({ text: '', failure: null }));
  const fail = (failure: PairingQrState['failure']) => store.setState({ text: '', failure });
  const runs = currentOnly();
  let pause: ReturnType<typeof setTimeout> | undefined;

  async function poll(token: string, isCurrent: () => boolean): Promise<void> {
    const answer = await pollPairingQr(intentId, token).catch(() => null);
    if (!isCurrent()) return;
    if (!answer) fail('device_auth_unavailable');
    else if (answer.status === 'approved') onApproved();
    else if (answer.status === 'expired' || answer.status === 'denied') fail('device_auth_expired');
    else pause = setTimeout(() => poll(token, isCurrent), POLL_PAUSE_MS);
  }

  function stop(): void {
    runs.cancel();
    clearTimeout(pause);
  }

  /** Each start creates a new code. */
  async function start(): Promise<void> {
    stop();
    const isCurrent = runs.begin();
    store.setState({ text: '', failure: null });
    const created = await createPairingQr(intentId).catch(() => null);
    if (!isCurrent()) return;
    if (!created?.token) return fail('device_auth_unavailable');
    store.setState({ text: `pair:${created.token}` });
    await poll(created.token, isCurrent);
  }

  return { ...readable(store), start, stop };
}
