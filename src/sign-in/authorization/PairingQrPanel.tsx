import { useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { watchPairingQr } from '@/sign-in/authorization/pairingQr';
import { RetryableError } from '@/sign-in/authorization/RetryableError';
import { QrCode } from '@/ui/QrCode';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

export function PairingQrPanel(props: { intentId: string; onApproved: () => void }) {
  const { intentId, onApproved } = props;
  const { t } = useTranslation();
  const { colors } = useTheme();
  const qr = useMemo(() => watchPairingQr(intentId, onApproved), [intentId, onApproved]);
  useEffect(() => {
    void qr.start();
    return qr.stop;
  }, [qr]);
  const { text, failure } = useStore(qr.store);

  return (
    <View style={styles.panel}>
      <Text style={[styles.hint, { color: colors.textSecondary }]}>
        {t('device_auth_scan_hint')}
      </Text>
      {failure ? (
        <RetryableError text={t(failure)} onRetry={qr.start} />
      ) : (
        <QrCode
          text={text}
          size={192}
          margin={2}
          label={t('device_auth_scan')}
          testID="pairing-qr"
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { gap: 16 },
  hint: { ...mobileTypography.secondary, textAlign: 'center' },
});
