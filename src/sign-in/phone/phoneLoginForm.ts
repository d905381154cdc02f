import { createStore } from 'zustand/vanilla';
import type { PlainMessageKey } from '@/i18n/keys';
import { startStopwatch } from '@/model/async/stopwatch';
import { readable } from '@/model/screen/screenModel';
import { outageOf } from '@/service/http/outage';
import { DEFAULT_AUTH_REDIRECT } from '@/service/sign-in/authRedirect';
import {
  offerAccountNicknameSetup,
  offerScopedNicknameSetup,
} from '@/service/sign-in/nicknameSetup';
import {
  type CaptchaProof,
  createRequestTimeoutSignal,
  type GuestRoomAnswer,
  type GuestRoomVerification,
  getSendCodeErrorTranslationKey,
  getVerifyCodeErrorTranslationKey,
  internationalPhone,
  isPhoneLoginCodeComplete,
  isPhoneLoginNumberComplete,
  loadAuthPublicConfig,
  requestPhoneCode,
  signInWithPhone,
  verifyScopedRoom,
} from '@/service/sign-in/phoneLogin';

export interface PhoneLoginOptions extends GuestRoomVerification {
  redirectTo?: string;
  /** If given, the form signs nobody in. It only proves that the number belongs to the person. */
  verifyIdentity?(phone: string, code: string): Promise<unknown>;
  /** Gives this browser access to one room instead of signing in. */
  verifyScopedRoom?: boolean;
  /** Called after every attempt to open a room, whether it worked or not. */
  onScopedAttempt?(): void;
  /** Called with the service's answer for a room, and the confirmed number. If it returns true, the form opens no page. */
  onScopedResult?(answer: GuestRoomAnswer, phone: string): boolean | undefined;
  /** Called with the error if a room could not be opened. May return the key of the text to show. */
  onScopedFailure?(error: unknown): PlainMessageKey | undefined;
}

export interface PhoneLoginState {
  /** The number without its country code. */
  phone: string;
  code: string;
  /** Seconds until another code may be requested. */
  countdown: number;
  sendingCode: boolean;
  loading: boolean;
  /** The key of the error's text, because the person may change the language. Empty without an error. */
  error: PlainMessageKey | '';
  /** The id of the captcha to solve before a code is sent. Empty if none is required, null if unknown. */
  captchaAppId: string | null;
  captchaVisible: boolean;
}

export interface PhoneLoginFormHost {
  /** Called anew for every action, because the screen's options may have changed. */
  options(): PhoneLoginOptions;
  replaceRoute(path: string): void;
}

const RESEND_AFTER_SECONDS = 60;

/** Returns the address to open next, or null to stay here. Throws if the code is wrong. */
async function submitCode(
  { phone, code }: Pick<PhoneLoginState, 'phone' | 'code'>,
  options: PhoneLoginOptions,
): Promise<string | null> {
  const { redirectTo = DEFAULT_AUTH_REDIRECT, scopedRoomId } = options;
  if (options.verifyIdentity) {
    await options.verifyIdentity(internationalPhone(phone), code);
    return null;
  }
  if (options.verifyScopedRoom) {
    const answer = await verifyScopedRoom(phone, code, options);
    await offerScopedNicknameSetup(answer.nicknameSetup);
    if (options.onScopedResult?.(answer, phone)) return null;
    if (answer.scopedPath) return answer.scopedPath;
    return scopedRoomId ? `/spaces/${encodeURIComponent(scopedRoomId)}` : redirectTo;
  }
  offerAccountNicknameSetup(await signInWithPhone(phone, code));
  return redirectTo;
}

/** The model of every form that asks for a phone number and the code that was sent to it. */
export function createPhoneLoginForm(host: PhoneLoginFormHost) {
  const store = createStore<PhoneLoginState>()(() => ({
    phone: '',
    code: '',
    countdown: 0,
    sendingCode: false,
    loading: false,
    error: '',
    captchaAppId: null,
    captchaVisible: false,
  }));
  const { getState, setState } = store;
  let mounted = false;
  let ticking: ReturnType<typeof setInterval> | undefined;

  function startCountdown() {
    if (!mounted) return;
    clearInterval(ticking);
    setState({ countdown: RESEND_AFTER_SECONDS });
    const passed = startStopwatch();
    ticking = setInterval(() => {
      const countdown = Math.max(RESEND_AFTER_SECONDS - Math.round(passed() / 1000), 0);
      setState({ countdown });
      if (countdown === 0) clearInterval(ticking);
    }, 1000);
  }

  async function loadCaptchaAppId(signal?: AbortSignal): Promise<void> {
    const config = await loadAuthPublicConfig(signal).catch(() => null);
    if (config) setState({ captchaAppId: config.tencentCaptchaAppId ?? '' });
  }

  async function sendCode(proof?: CaptchaProof) {
    setState({ sendingCode: true, error: '' });
    try {
      await requestPhoneCode(getState().phone, proof);
      startCountdown();
    } catch (error) {
      setState({ error: getSendCodeErrorTranslationKey(error) });
      // The service may now require a captcha, or a different one. Its id is therefore requested again at the
      // next attempt.
      if (!outageOf(error)) setState({ captchaAppId: null });
    } finally {
      setState({ sendingCode: false });
    }
  }

  return {
    ...readable(store),

    start() {
      mounted = true;
      void loadCaptchaAppId();
    },

    stop() {
      mounted = false;
      clearInterval(ticking);
    },

    setPhone: (phone: string) => setState({ phone }),
    setCode: (code: string) => setState({ code }),
    setLoading: (loading: boolean) => setState({ loading }),
    setError: (error: PlainMessageKey | '') => setState({ error }),
    clearError: () => setState({ error: '' }),
    setCaptchaVisible: (captchaVisible: boolean) => setState({ captchaVisible }),

    async handleSendCode() {
      const { countdown, phone, sendingCode } = getState();
      if (countdown > 0 || sendingCode || !isPhoneLoginNumberComplete(phone)) return;
      if (getState().captchaAppId === null) {
        setState({ error: '', sendingCode: true });
        await loadCaptchaAppId(createRequestTimeoutSignal());
        setState({ sendingCode: false });
        // The person may have left or changed the number meanwhile.
        if (!mounted || getState().phone !== phone) return;
      }
      if (getState().captchaAppId) setState({ error: '', captchaVisible: true });
      else await sendCode();
    },

    handleCaptchaVerified: (ticket: string, randstr: string) => sendCode({ ticket, randstr }),
    handleCaptchaFailed: () => setState({ error: 'captcha_load_failed' }),

    async handleLogin() {
      const { phone, code, loading } = getState();
      if (loading || !isPhoneLoginNumberComplete(phone) || !isPhoneLoginCodeComplete(code)) return;
      const options = host.options();
      setState({ error: '', loading: true });
      let target: string | null;
      try {
        target = await submitCode({ phone, code }, options);
        if (options.verifyIdentity) setState({ code: '' });
      } catch (error) {
        const reason = options.verifyScopedRoom && options.onScopedFailure?.(error);
        setState({ error: reason || getVerifyCodeErrorTranslationKey(error) });
        return;
      } finally {
        setState({ loading: false });
        if (options.verifyScopedRoom) options.onScopedAttempt?.();
      }
      // If the form is no longer mounted, the layout has already opened the next page.
      if (target === null || !mounted) return;
      try {
        host.replaceRoute(target);
      } catch {
        // Nothing to do: the layout may have opened the next page already.
      }
      setState({ error: '' });
    },
  };
}
