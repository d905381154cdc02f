import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { QrCode } from '@/ui/picture/QrCode';
import { shareInviteQrOutline } from '@/ui/picture/qrOutline';
import { Text } from '@/ui/Text';

export function MachineInviteQr({ value }: { value: string }) {
  const { t } = useTranslation();
  return useMemo(() => shareInviteQrOutline(value.trim()), [value]) ? (
    <QrCode
      text={value.trim()}
      size={176}
      margin={4}
      label={t('machine_share_qr_label')}
      testID="machine-invite-qr"
    />
  ) : (
    <Text centred step="secondary" tone="muted">
      {t('machine_share_qr_unavailable')}
    </Text>
  );
}
