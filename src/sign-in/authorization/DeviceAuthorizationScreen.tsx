import Ionicons from '@expo/vector-icons/Ionicons';
import { useLocalSearchParams } from 'expo-router';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { declarePrivatePage } from '@/platform/pageHead';
import { getServerUrl } from '@/service/serverAddress';
import { APP_STORE_URL } from '@/service/settings';
import { ApprovalMethods } from '@/sign-in/authorization/ApprovalMethods';
import { createAuthorizationRequest } from '@/sign-in/authorization/authorizationRequest';
import { RetryableError } from '@/sign-in/authorization/RetryableError';
import { SignInPage } from '@/sign-in/SignInPage';
import { useAuthPublicConfig } from '@/sign-in/useAuthPublicConfig';
import { usePhoneLogin } from '@/sign-in/usePhoneLogin';
import { ErrorLine } from '@/ui/ErrorLine';
import type { IconName } from '@/ui/Icon';
import { TextLink } from '@/ui/TextLink';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

/** Where a person approves the sign-in of a computer. It signs nobody in on this device. */
export function DeviceAuthorizationScreen() {
  const { t } = useTranslation();
  const [intentId] = [useLocalSearchParams<{ intentId?: string | string[] }>().intentId].flat();
  const pageTitle = `${t('device_auth_title')} · ${t('app_name')}`;
  useEffect(() => declarePrivatePage(pageTitle), [pageTitle]);

  return (
    <SignInPage
      title={t('device_auth_title')}
      subtitle={t('device_auth_subtitle')}
      footer={<Downloads />}
    >
      <Request key={intentId} intentId={intentId} />
    </SignInPage>
  );
}

function Request({ intentId }: { intentId: string | undefined }) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const [request] = useState(() => createAuthorizationRequest(intentId));
  useEffect(() => void request.load(), [request]);
  const state = useStore(request.store);
  const login = usePhoneLogin({
    captchaAppId: useAuthPublicConfig().tencentCaptchaAppId ?? '',
    verifyIdentity: request.approveByPhone,
  });

  switch (state.phase) {
    case 'loading':
      return (
        <ActivityIndicator aria-label={t('loading')} color={colors.brand} style={styles.block} />
      );
    case 'failed':
      return (
        <Outcome icon="cloud-offline-outline" color={colors.textTertiary}>
          <RetryableError text={t(state.reason)} onRetry={request.load} />
        </Outcome>
      );
    case 'expired':
      return (
        <Outcome icon="time-outline" color={colors.error}>
          <ErrorLine centred text={t('device_auth_expired')} />
        </Outcome>
      );
    case 'approved':
      return (
        <Outcome icon="checkmark-circle" color={colors.success}>
          <View role="alert" aria-live="polite" style={styles.result}>
            <Text style={[styles.resultTitle, { color: colors.text }]}>
              {t('device_auth_approved')}
            </Text>
            <Text style={[styles.resultText, { color: colors.textSecondary }]}>
              {t('device_auth_close')}
            </Text>
          </View>
        </Outcome>
      );
    case 'open':
      return (
        <ApprovalMethods
          intentId={state.intentId}
          login={login}
          onApproved={request.markApproved}
        />
      );
  }
}

function Outcome(props: { icon: IconName; color: string; children: ReactNode }) {
  const { colors } = useTheme();
  return (
    <View style={[styles.outcome, { backgroundColor: colors.surface, borderColor: colors.border }]}>
      <Ionicons aria-hidden name={props.icon} size={48} color={props.color} />
      {props.children}
    </View>
  );
}

function Downloads() {
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <View style={styles.downloads}>
      <Text style={[mobileTypography.metadata, { color: colors.textMuted }]}>
        {t('device_auth_download_app')}
      </Text>
      <TextLink
        url={`${getServerUrl()}/download/android`}
        aria-label={t('device_auth_download_android')}
        style={styles.store}
        label="Android"
      />
      <TextLink
        url={APP_STORE_URL}
        aria-label={t('device_auth_download_ios')}
        style={styles.store}
        label="iOS"
      />
    </View>
  );
}

const styles = StyleSheet.create({
  block: { paddingVertical: 64 },
  outcome: {
    alignItems: 'center',
    gap: 16,
    paddingHorizontal: 24,
    paddingVertical: 36,
    borderWidth: 1,
    borderRadius: 20,
  },
  result: { gap: 6 },
  resultTitle: { ...mobileTypography.sectionTitle, textAlign: 'center' },
  resultText: { ...mobileTypography.secondary, textAlign: 'center' },
  downloads: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 4,
  },
  store: {
    ...mobileTypography.metadata,
    fontWeight: '600',
    paddingHorizontal: 8,
    paddingVertical: 13,
  },
});
