import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { QrLoginStatus } from '@/service/sign-in/qrLogin';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { QrCode } from '@/ui/picture/QrCode';
import { Text } from '@/ui/Text';

interface Props {
  /** Empty while the code is being created. */
  qrText: string;
  qrStatus: QrLoginStatus;
  error?: string;
  onRefresh: () => void;
  compact?: boolean;
}

export function QrLoginPanel({ qrText, qrStatus, error, onRefresh, compact }: Props) {
  const { t } = useTranslation();

  if (error || qrStatus === 'expired') {
    return (
      <View role="alert" style={styles.panel} testID="qr-login-panel">
        <Icon
          name={error ? 'warning-outline' : 'time-outline'}
          size={40}
          tone={error ? 'error' : 'tertiary'}
        />
        <Text step="sectionTitle" centred>
          {t(error ? 'qr_login_error_title' : 'qr_expired')}
        </Text>
        {error ? (
          <Text step="secondary" tone="secondary" centred>
            {error}
          </Text>
        ) : null}
        <Button pill label={t('qr_regenerate')} onPress={onRefresh} testID="qr-retry-button" />
      </View>
    );
  }

  const progress =
    qrStatus === 'scanned' || qrStatus === 'confirmed' ? 'qr_success' : 'qr_scanning';
  return (
    <View style={styles.panel} testID="qr-login-panel">
      <QrCode text={qrText} size={compact ? 134 : 164} label={t('qr_login')} />
      <Text aria-live="polite" step="secondary" tone="secondary" centred>
        {t(qrText ? progress : 'qr_generating')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { minHeight: 248, alignItems: 'center', justifyContent: 'center', gap: 14 },
});
