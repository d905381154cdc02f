/*
 * Shows the QR code with which a phone can approve the sign-in. The text of the code comes from
 * watchPairingQr, which also receives the callback for an approval; a failure replaces the code
 * with a message whose retry starts the watch again.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { watchPairingQr } from '@/sign-in/authorization/pairingQr';
import { RetryableError } from '@/sign-in/authorization/RetryableError';
import { QrCode } from '@/ui/picture/QrCode';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';

export function PairingQrPanel(props: { intentId: string; onApproved: () => void }) {
  const { intentId, onApproved } = props;
  const { t } = useTranslation();
  // Both values are dependencies, so onApproved should keep its identity between renders: a new
  // function each time would mean a new watch each time.
  const [{ text, failure }, qr] = useModel(
    () => watchPairingQr(intentId, onApproved),
    [intentId, onApproved],
  );

  return (
    <View style={styles.panel}>
      <Text step="secondary" tone="secondary" centred>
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
});
