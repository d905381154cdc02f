import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import { isRecord } from '@/model/value/isRecord';
import { alert } from '@/platform/dialogs';
import { getItem, setItem } from '@/platform/keyValue';
import { openUrl } from '@/platform/openUrl';
import { PUBLIC_SITE_URL } from '@/service/settings';
import { whenNobodyTypes } from '@/ui/input/typing';

/** An account is asked apart for its own agents, for rooms that have agents, and for its voice. */
export type AiDataConsentKind = 'personal' | 'room' | 'voice';

type AccountId = string | null | undefined;

export interface AiDataConsentRequest {
  accountId: AccountId;
  kind: AiDataConsentKind;
  title: string;
  message: string;
  allowLabel: string;
  declineLabel: string;
  privacyLabel: string;
  /** False once whoever was to be asked has gone. */
  isWanted(): boolean;
}

/** For each account, the kinds that it has allowed, each with the value 1. */
type Consents = Record<string, unknown>;

const STORAGE_KEY = 'vantorel:ai-data-consent:v1';

async function readConsents(): Promise<Consents> {
  try {
    const stored: unknown = JSON.parse((await getItem(STORAGE_KEY)) ?? '');
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}

function kindsOf(consents: Consents, accountId: string): Record<string, unknown> {
  const kinds = consents[accountId];
  return isRecord(kinds) ? kinds : {};
}

/** One at a time, or a grant could write back what a withdrawal has just removed. */
const changes = keyedQueue();
const changeConsents = (change: (consents: Consents) => Consents): Promise<void> =>
  changes.run(STORAGE_KEY, async () =>
    setItem(STORAGE_KEY, JSON.stringify(change(await readConsents()))),
  );

export async function hasAiDataConsent(
  accountId: AccountId,
  kind: AiDataConsentKind,
): Promise<boolean> {
  return !!accountId && kindsOf(await readConsents(), accountId)[kind] === 1;
}

export async function grantAiDataConsent(
  accountId: AccountId,
  kind: AiDataConsentKind,
): Promise<void> {
  if (!accountId) return;
  await changeConsents((consents) => ({
    ...consents,
    [accountId]: { ...kindsOf(consents, accountId), [kind]: 1 },
  }));
}

const withdrawals = createEventBus<string>('ai-data-consent');

/** Ends a use that lasts, such as a call. The listener gets the account's id. */
export const onAiDataConsentsRevoked = withdrawals.subscribe;

/** Fails when the withdrawal could not be stored. */
export async function revokeAiDataConsents(accountId: AccountId): Promise<void> {
  if (!accountId) return;
  await changeConsents(({ [accountId]: _, ...others }) => others);
  withdrawals.publish(accountId);
}

/** Whether the account allows this use. Asks unless it has allowed it before. Never fails. */
export async function requestAiDataConsent(request: AiDataConsentRequest): Promise<boolean> {
  const { accountId, kind } = request;
  if (!accountId) return false;
  if (await hasAiDataConsent(accountId, kind)) return true;
  await whenNobodyTypes();
  if (!request.isWanted()) return false;

  const choice = await new Promise<'decline' | 'privacy' | 'allow'>((choose) =>
    alert(request.title, request.message, [
      { text: request.declineLabel, style: 'cancel', onPress: () => choose('decline') },
      { text: request.privacyLabel, onPress: () => choose('privacy') },
      { text: request.allowLabel, onPress: () => choose('allow') },
    ]),
  );
  if (choice === 'privacy') openUrl(`${PUBLIC_SITE_URL}/privacy`).catch(() => {});
  if (choice !== 'allow') return false;
  return grantAiDataConsent(accountId, kind).then(
    () => true,
    () => false,
  );
}
