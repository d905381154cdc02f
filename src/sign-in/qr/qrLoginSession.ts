import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { singleFlight } from '@/model/async/singleFlight';
import { readSignIn } from '@/model/read/readAuthUser';
import { readable } from '@/model/screen/screenModel';
import { CannotSaveError } from '@/service/sign-in/authStorage';
import { useAuthStore } from '@/service/sign-in/authStore';
import { offerAccountNicknameSetup } from '@/service/sign-in/nicknameSetup';
import {
  createQrLogin,
  pollQrLogin,
  type QrLoginStatus,
  qrLoginFailureCode,
} from '@/service/sign-in/qrLogin';

/**
 * making ─▶ pending ─▶ scanned ─▶ confirmed: signed in
 *    │         └──────────┴─▶ expired ─┐
 *    └─────────┴──────────┴─▶ failed ──┴─ createQr ─▶ making
 */
export interface QrLoginState {
  /** Empty while the code is being created. */
  qrId: string;
  qrStatus: QrLoginStatus;
  failure: 'error_create_qr' | 'qr_login_failed' | 'device_cannot_save' | null;
  /** A short name of the failure, which the person can pass on when asking for help. */
  failureCode: string;
}

const POLL_EVERY_MS = 3000;
const MAKING: QrLoginState = { qrId: '', qrStatus: 'pending', failure: null, failureCode: '' };

/** Signs this device in by QR code: shows a code until a signed-in phone has scanned and confirmed it. */
export function createQrLoginSession(onSignedIn: () => void) {
  const store = createStore<QrLoginState>()(() => MAKING);
  const runs = currentOnly();
  let ticking: ReturnType<typeof setInterval> | undefined;

  /** Stops asking for the code's state. Late answers are ignored. */
  function stop(): void {
    runs.cancel();
    clearInterval(ticking);
  }

  function fail(error: unknown, failure: 'error_create_qr' | 'qr_login_failed'): void {
    clearInterval(ticking);
    store.setState({
      failure: error instanceof CannotSaveError ? 'device_cannot_save' : failure,
      failureCode: qrLoginFailureCode(error),
    });
  }

  async function poll(qrId: string, isCurrent: () => boolean): Promise<void> {
    try {
      const answer = await pollQrLogin(qrId);
      const { status } = answer;
      if (!isCurrent()) return;
      store.setState({ qrStatus: status });
      if (status === 'expired') clearInterval(ticking);
      // If the tokens are missing or can't be read, the next poll asks for them again.
      const signIn = status === 'confirmed' && readSignIn(answer);
      if (!signIn) return;

      clearInterval(ticking);
      await useAuthStore.getState().login(signIn.token, signIn.refreshToken, signIn.user);
      offerAccountNicknameSetup(signIn.user);
      if (isCurrent()) onSignedIn();
    } catch (error) {
      if (isCurrent()) fail(error, 'qr_login_failed');
    }
  }

  async function createQr(): Promise<void> {
    stop();
    const isCurrent = runs.begin();
    store.setState(MAKING);
    try {
      const qrId = await createQrLogin();
      if (!isCurrent()) return;
      store.setState({ qrId });
      ticking = setInterval(
        singleFlight(() => poll(qrId, isCurrent)),
        POLL_EVERY_MS,
      );
    } catch (error) {
      if (isCurrent()) fail(error, 'error_create_qr');
    }
  }

  return { ...readable(store), createQr, stop };
}

/**
 * Whether the sign-in page offers a QR code. The code is scanned with a phone, so phones and browser windows
 * as narrow as a phone don't offer it. The desktop offers it at any width.
 */
export const canShowQrLogin = (platform: string, width: number, isDesktop: boolean): boolean =>
  platform === 'web' && (isDesktop || width >= 768);
