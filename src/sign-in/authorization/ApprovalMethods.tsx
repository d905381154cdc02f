import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { PairingQrPanel } from '@/sign-in/authorization/PairingQrPanel';
import { PhoneLoginSection } from '@/sign-in/phone/PhoneLoginSection';
import type { PhoneLogin } from '@/sign-in/phone/usePhoneLogin';
import { SegmentedTabs } from '@/ui/input/SegmentedTabs';

interface Props {
  intentId: string;
  login: PhoneLogin;
  onApproved: () => void;
}

/**
 * The two ways to approve a computer's sign-in: by phone number or by QR code. While the QR code is hidden,
 * it stays mounted, because a phone may still approve it.
 */
export function ApprovalMethods({ intentId, login, onApproved }: Props) {
  const { t } = useTranslation();
  const [method, setMethod] = useState<'phone' | 'qr'>('phone');
  const [hasQr, setHasQr] = useState(false);
  if (method === 'qr' && !hasQr) setHasQr(true);

  return (
    <View style={styles.methods}>
      <SegmentedTabs
        tabs={[
          { id: 'phone', label: t('device_auth_phone_tab'), testID: 'pairing-tab-phone' },
          { id: 'qr', label: t('device_auth_qr_tab'), testID: 'pairing-tab-qr' },
        ]}
        selected={method}
        onSelect={setMethod}
      />
      <View style={method !== 'phone' && styles.hidden}>
        <PhoneLoginSection login={login} submitLabel={t('device_auth_approve')} />
      </View>
      <View style={method !== 'qr' && styles.hidden}>
        {hasQr && <PairingQrPanel intentId={intentId} onApproved={onApproved} />}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ methods: { gap: 24 }, hidden: { display: 'none' } });
