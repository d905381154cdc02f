import { REST_MS, scenario } from '@/sync/testing/seededRun';
import type { TestPhone } from '@/sync/testing/testPhone';

interface Memory {
  /** The newest access token that the phone has, and since when. */
  token: string;
  since: number;
  renewals: number;
  /** For how many steps the person has been signed out. */
  stepsAway: number;
}

/** How long an access token is valid. */
const VALID_MS = 5000;
/** After how many steps a person who was signed out signs in again. */
const STEPS_AWAY = 3;

/** Does not wait for the app, which may die meanwhile. */
function signIn(phone: TestPhone): void {
  void phone.signIn();
  phone.showMainScreens();
}

/**
 * The service accepts each refresh token only once, and every second answer to a renewal is lost. The phone then has
 * no valid token any more and signs the person out, who signs in again later.
 */
export const renewalScenario = scenario<Memory>({
  setUp({ control }) {
    control.retireRefreshTokens();
    return { token: '', since: 0, renewals: 0, stepsAway: 0 };
  },
  steps: {},

  meddle(_, memory, { kind, name }) {
    if (kind !== 'answer' || name !== 'POST /auth/refresh') return undefined;
    memory.renewals += 1;
    return memory.renewals % 2 === 1 ? 'drop' : undefined;
  },

  closeScreens: ({ phone }) => phone.closeMainScreens(),

  always({ phone, control }, memory) {
    const { elapsed } = phone.clock;
    const { token } = phone.app.useAuthStore.getState();
    if (!token) {
      memory.stepsAway += 1;
      if (memory.stepsAway % STEPS_AWAY === 0) signIn(phone);
    } else if (token !== memory.token) Object.assign(memory, { token, since: elapsed });
    else if (elapsed - memory.since > VALID_MS) control.expireAccessTokens(token);
  },

  async settle({ phone }) {
    if (phone.isSignedIn) return;
    signIn(phone);
    await phone.pass(REST_MS);
  },
  atRest: async () => {},
});
