import { i18n } from '@/i18n/setup';
import { useAuthStore } from '@/service/sign-in/authStore';
import { type AiDataConsentKind, requestAiDataConsent } from './aiDataConsent';

const ALLOW_LABELS = {
  personal: 'ai_consent_allow_connect',
  room: 'ai_consent_allow_room',
  voice: 'ai_consent_allow_voice',
} as const;

export const askAccountForAiDataConsent = (
  accountId: string | undefined,
  kind: AiDataConsentKind,
  isWanted: () => boolean,
): Promise<boolean> =>
  requestAiDataConsent({
    accountId,
    kind,
    isWanted,
    title: i18n.t(`ai_consent_${kind}_title`),
    message: i18n.t(`ai_consent_${kind}_body`),
    allowLabel: i18n.t(ALLOW_LABELS[kind]),
    declineLabel: i18n.t('ai_consent_not_now'),
    privacyLabel: i18n.t('ai_consent_privacy'),
  });

const signedInId = () => useAuthStore.getState().user?.id;

/** Asks the signed-in person. Returns false if they are no longer signed in after the answer. */
export async function askAiDataConsent(kind: AiDataConsentKind): Promise<boolean> {
  const accountId = signedInId();
  const isStillThere = () => signedInId() === accountId;
  return (await askAccountForAiDataConsent(accountId, kind, isStillThere)) && isStillThere();
}
