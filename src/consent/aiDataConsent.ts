import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import { isRecord } from '@/model/value/isRecord';
import { alert } from '@/platform/dialogs';
import { getItem, setItem } from '@/platform/keyValue';
import { openUrl } from '@/platform/openUrl';
import { PUBLIC_SITE_URL } from '@/service/settings';
import { whenNobodyTypes } from '@/ui/input/typing';

/**
 * Three separate consents: for the account's own agents, for rooms with agents, and for the person's voice.
 */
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
  /** Checked just before the question appears. False if the person has left the screen or signed out. */
  isWanted(): boolean;
}

/** By account id: the kinds that the account has allowed, each with the value 1. */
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

/** Changes are stored one by one. Otherwise a new consent could restore others that were withdrawn. */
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

/** Calls the listener with the id of an account that has withdrawn its consents, so that a call can end. */
export const onAiDataConsentsRevoked = withdrawals.subscribe;

/** Throws if the withdrawal could not be stored. */
export async function revokeAiDataConsents(accountId: AccountId): Promise<void> {
  if (!accountId) return;
  await changeConsents(({ [accountId]: _, ...others }) => others);
  withdrawals.publish(accountId);
}

/** Returns whether the account allows this use. Asks the person if no consent is stored. Never throws. */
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
