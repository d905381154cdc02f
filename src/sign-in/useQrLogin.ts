import { useRouter } from 'expo-router';
import { useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { DEFAULT_AUTH_REDIRECT } from '@/service/authRedirect';
import { qrLoginDeepLink } from '@/service/qrLogin';
import { createQrLoginSession } from '@/sign-in/qrLoginSession';

/** A sign-in by QR code that runs while `enabled`, with a fresh code each time. */
export function useQrLogin(enabled: boolean, redirect = DEFAULT_AUTH_REDIRECT) {
  const { t } = useTranslation();
  const router = useRouter();
  // biome-ignore lint/correctness/useExhaustiveDependencies(enabled): each run has its own session
  const session = useMemo(
    () => createQrLoginSession(() => router.replace(redirect)),
    [enabled, redirect, router],
  );
  useEffect(() => {
    if (enabled) void session.createQr();
    return session.stop;
  }, [session, enabled]);

  const { qrId, qrStatus, failure } = useStore(session.store);
  const error =
    failure?.key === 'qr_login_failed'
      ? t(failure.key, { code: failure.code })
      : failure && t(failure.key);
  return {
    qrText: qrId && qrLoginDeepLink(qrId),
    qrStatus,
    error: error ?? '',
    createQr: session.createQr,
  };
}
