import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import {
  type DesktopRecoveryIssue,
  setDesktopAuthRecoveryStatus,
  useAuthRecovery,
} from '@/service/sign-in/authRecovery';
import { useAuthStore } from '@/service/sign-in/authStore';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { keyboardRing } from '@/ui/desktop/focusRing';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';

const TEXTS = {
  'credential-store-unavailable': [
    'desktop_auth_recovery_unavailable_title',
    'desktop_auth_recovery_unavailable_body',
  ],
  'credential-corrupt': [
    'desktop_auth_recovery_corrupt_title',
    'desktop_auth_recovery_corrupt_body',
  ],
  'access-revoked': ['desktop_auth_access_revoked_title', 'desktop_auth_access_revoked_body'],
  'session-expired': ['desktop_auth_session_expired_title', 'desktop_auth_session_expired_body'],
} as const satisfies Record<DesktopRecoveryIssue, readonly [string, string]>;

/** Explains why a person has to sign in again although they have not signed out. */
export function DesktopRecoveryNotice() {
  const issue = useAuthRecovery((state) => state.issue);
  return issue && <OpenNotice issue={issue} />;
}

function OpenNotice({ issue }: { issue: DesktopRecoveryIssue }) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const styles = useStyles();
  const [pending, setPending] = useState(false);
  const [title, body] = TEXTS[issue];
  // A locked credential store can be tried again. All other cases need a new sign-in.
  const canRetry = issue === 'credential-store-unavailable';
  const label = canRetry ? 'desktop_auth_recovery_retry' : 'desktop_auth_recovery_sign_in_again';

  async function act() {
    // Closes this notice. The form for a new sign-in is below it.
    if (!canRetry) return setDesktopAuthRecoveryStatus('missing');
    setPending(true);
    await useAuthStore.getState().loadFromStorage();
    setPending(false);
  }

  return (
    <View role="alert" testID="desktop-auth-recovery-notice" style={styles.notice}>
      <Icon name={canRetry ? 'lock-closed-outline' : 'warning-outline'} size={20} tone="error" />
      <View style={styles.words}>
        <Text style={styles.title}>{t(title)}</Text>
        <Text tone="secondary" style={styles.body}>
          {t(body)}
        </Text>
        <AccessibleButton
          busy={pending}
          onPress={act}
          testID="desktop-auth-recovery-action"
          style={(state) => [
            styles.action,
            keyboardRing(colors.brand),
            (state.pressed || pending) && styles.dimmed,
          ]}
        >
          <Text tone="brand" style={styles.title}>
            {t(pending ? 'desktop_auth_recovery_retrying' : label)}
          </Text>
        </AccessibleButton>
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  notice: {
    flexDirection: 'row',
    gap: 12,
    padding: 14,
    paddingBottom: 4,
    borderWidth: 1,
    borderRadius: desktopControlMetrics.radiusContainer,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  words: { flex: 1, gap: 4 },
  title: { fontSize: 15, lineHeight: 22, fontWeight: '600' },
  body: { fontSize: 13, lineHeight: 19 },
  action: { minWidth: 44, minHeight: 44, alignSelf: 'flex-start', justifyContent: 'center' },
  dimmed: { opacity: 0.68 },
}));
