import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { approveIntentByPhone, lookUpIntent } from '@/service/sign-in/deviceAuthorization';
import { offerScopedNicknameSetup } from '@/service/sign-in/nicknameSetup';

/**
 * loading ─┬─▶ open ─ by phone code or by QR code ─▶ approved
 *    ▲     ├─▶ expired
 *    │     └─▶ failed ─┐
 *    └── another try ──┘
 */
export type AuthorizationState =
  | { phase: 'loading' | 'expired' | 'approved' }
  | { phase: 'failed'; reason: 'device_auth_invalid' | 'device_auth_unavailable' }
  | { phase: 'open'; intentId: string };

/** The model of the screen on which a person approves a computer's sign-in. */
export function createAuthorizationRequest(intentId: string | undefined) {
  const store = createStore<AuthorizationState>()(() => ({ phase: 'loading' }));
  const become = (state: AuthorizationState) => store.setState(state, true);
  const lookUps = currentOnly();
  const markApproved = () => become({ phase: 'approved' });

  async function load(): Promise<void> {
    if (!intentId) return become({ phase: 'failed', reason: 'device_auth_invalid' });
    const isCurrent = lookUps.begin();
    become({ phase: 'loading' });
    const intent = await lookUpIntent(intentId).catch(() => null);
    if (!isCurrent()) return;
    if (!intent) become({ phase: 'failed', reason: 'device_auth_unavailable' });
    else become(intent.expired ? { phase: 'expired' } : { phase: 'open', intentId: intent.id });
  }

  return {
    ...readable(store),
    start: load,
    stop: lookUps.cancel,
    load,
    markApproved,

    /** Throws the service's error, which the phone form turns into a text. */
    async approveByPhone(phone: string, code: string): Promise<void> {
      if (!intentId) return;
      const answer = await approveIntentByPhone(intentId, phone, code);
      markApproved();
      await offerScopedNicknameSetup(answer?.nicknameSetup);
    },
  };
}
