/*
 * Shows the QR code for signing in, with a line below it that tells how far the sign-in has come.
 * An error or an expired code replaces the whole picture with an alert and a button that calls
 * onRefresh. The panel keeps no state: the parent makes the code, follows its status and passes
 * both in.
 */
import Ionicons from '@expo/vector-icons/Ionicons';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import type { QrLoginStatus } from '@/service/qrLogin';
import { Button } from '@/ui/Button';
import { QrCode } from '@/ui/QrCode';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

interface Props {
  /** Empty while the code is being made. */
  qrText: string;
  qrStatus: QrLoginStatus;
  error?: string;
  onRefresh: () => void;
  /**
   * Draws the code at 134 instead of 164.
   */
  compact?: boolean;
}

export function QrLoginPanel({ qrText, qrStatus, error, onRefresh, compact }: Props) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const hint = [styles.hint, { color: colors.textSecondary }];

  // An error takes precedence over expiry: with both present, the icon, title and detail are those
  // of the error. Expiry alone has no detail line.
  if (error || qrStatus === 'expired') {
    return (
      <View role="alert" style={styles.panel} testID="qr-login-panel">
        <Ionicons
          aria-hidden
          name={error ? 'warning-outline' : 'time-outline'}
          size={40}
          color={error ? colors.error : colors.textTertiary}
        />
        <Text style={[styles.title, { color: colors.text }]}>
          {t(error ? 'qr_login_error_title' : 'qr_expired')}
        </Text>
        {error ? <Text style={hint}>{error}</Text> : null}
        <Button pill label={t('qr_regenerate')} onPress={onRefresh} testID="qr-retry-button" />
      </View>
    );
  }

  // Scanned and confirmed share one text, and the remaining statuses count as waiting for a scan.
  // While qrText is empty, the line below says that the code is being made, whatever this holds.
  const progress =
    qrStatus === 'scanned' || qrStatus === 'confirmed' ? 'qr_success' : 'qr_scanning';
  return (
    <View style={styles.panel} testID="qr-login-panel">
      <QrCode text={qrText} size={compact ? 134 : 164} label={t('qr_login')} />
      <Text aria-live="polite" style={hint}>
        {t(qrText ? progress : 'qr_generating')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { minHeight: 248, alignItems: 'center', justifyContent: 'center', gap: 14 },
  title: { ...mobileTypography.sectionTitle, textAlign: 'center' },
  hint: { ...mobileTypography.secondary, textAlign: 'center' },
});
