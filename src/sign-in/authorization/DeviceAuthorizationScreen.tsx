/*
 * Guides a person through approving a computer's sign-in, identified by the intentId in the
 * address. Request creates a model for that id and draws one view for each phase: loading, failed,
 * expired, approved or open. In the open phase, approval comes either through the phone login,
 * which is wired to request.approveByPhone, or through the QR panel, which reports back with
 * request.markApproved. The page frame and the download links stay the same throughout.
 */
import { useLocalSearchParams } from 'expo-router';
import { type ReactNode, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { declarePrivatePage } from '@/platform/pageHead';
import { publicAddress } from '@/service/http/serverAddress';
import { APP_STORE_URL } from '@/service/settings';
import { ApprovalMethods } from '@/sign-in/authorization/ApprovalMethods';
import { createAuthorizationRequest } from '@/sign-in/authorization/authorizationRequest';
import { RetryableError } from '@/sign-in/authorization/RetryableError';
import { usePhoneLogin } from '@/sign-in/phone/usePhoneLogin';
import { SignInPage, type SignInPageProps } from '@/sign-in/SignInPage';
import { Icon, type IconName } from '@/ui/Icon';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { TextLink } from '@/ui/text/TextLink';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { Tone } from '@/ui/theme/tones';
import { typography } from '@/ui/theme/typography';
import { useModel } from '@/ui/useModel';

/**
 * The screen on which a person approves a computer's sign-in. This does not sign in the device with this
 * screen.
 */
export function DeviceAuthorizationScreen({ corner }: Pick<SignInPageProps, 'corner'>) {
  // The translated texts are looked up while rendering, so the page title below changes with the
  // language.
  const { t } = useTranslation();
  // A repeated parameter arrives as an array, of which the first value counts: ["a", "b"] gives
  // "a". A missing one gives undefined, which is passed on for the request to handle.
  const [intentId] = [useLocalSearchParams<{ intentId?: string | string[] }>().intentId].flat();
  const pageTitle = `${t('device_auth_title')} · ${t('app_name')}`;
  // Runs again when the title changes, for example after a change of language.
  useEffect(() => declarePrivatePage(pageTitle), [pageTitle]);

  return (
    <SignInPage
      title={t('device_auth_title')}
      subtitle={t('device_auth_subtitle')}
      corner={corner}
      footer={<Downloads />}
    >
      <Request key={intentId} intentId={intentId} />
    </SignInPage>
  );
}

/**
 * The parent uses the id as this component's key, so another id starts with a fresh request and a
 * fresh phone form instead of inheriting the old ones.
 */
function Request({ intentId }: { intentId: string | undefined }) {
  const { t } = useTranslation();
  const styles = useStyles();
  const [state, request] = useModel(() => createAuthorizationRequest(intentId), [intentId]);
  // Called above the switch, because a hook must run on every render, although only the open phase
  // uses the result. The identity check goes to the request, so a correct code approves the
  // computer.
  const login = usePhoneLogin({ verifyIdentity: request.approveByPhone });

  switch (state.phase) {
    case 'loading':
      return <Spinner style={styles.block} />;
    // The one phase with a retry: it loads the same request again.
    case 'failed':
      return (
        <Outcome icon="cloud-offline-outline" tone="tertiary">
          <RetryableError text={t(state.reason)} onRetry={request.load} />
        </Outcome>
      );
    // Offers no retry, unlike a failure.
    case 'expired':
      return (
        <Outcome icon="time-outline" tone="error">
          <ErrorLine centred text={t('device_auth_expired')} />
        </Outcome>
      );
    // Announced as an alert, since the approval may come from the QR code while the person is
    // doing nothing on this screen.
    case 'approved':
      return (
        <Outcome icon="checkmark-circle" tone="success">
          <View role="alert" aria-live="polite" style={styles.result}>
            <Text step="sectionTitle" centred>
              {t('device_auth_approved')}
            </Text>
            <Text step="secondary" tone="secondary" centred>
              {t('device_auth_close')}
            </Text>
          </View>
        </Outcome>
      );
    // The id is taken from the state, not from the prop, which may be undefined. Only the QR way
    // needs onApproved; the phone way reports through the login created above.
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

/**
 * The common frame of the three phases that replace the form: failed, expired and approved.
 */
function Outcome(props: { icon: IconName; tone: Tone; children: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.outcome}>
      <Icon name={props.icon} size={48} tone={props.tone} />
      {props.children}
    </View>
  );
}

/**
 * The visible labels are just the platform names, so the aria-labels give the full wording to
 * screen readers. The Android address is built from the server's public address, while the iOS one
 * is a fixed setting.
 */
function Downloads() {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View style={styles.downloads}>
      <Text step="metadata" tone="muted">
        {t('device_auth_download_app')}
      </Text>
      <TextLink
        url={publicAddress('/download/android')}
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

/**
 * The links' vertical padding enlarges the area that can be pressed around their small text.
 */
const useStyles = themedStyles((colors) => ({
  block: { paddingVertical: 64 },
  outcome: {
    alignItems: 'center',
    gap: 16,
    paddingHorizontal: 24,
    paddingVertical: 36,
    borderWidth: 1,
    borderRadius: 20,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  result: { gap: 6 },
  downloads: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 4,
  },
  store: {
    ...typography.metadata,
    fontWeight: '600',
    paddingHorizontal: 8,
    paddingVertical: 13,
  },
}));
