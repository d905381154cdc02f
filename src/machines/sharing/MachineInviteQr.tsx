import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { QrCode } from '@/ui/QrCode';
import { qrOutline } from '@/ui/qrOutline';
import { Text } from '@/ui/Text';

/** A blank text has no code, and neither has one that is too long. */
function hasCode(text: string): boolean {
  try {
    return qrOutline(text.trim(), 0).side > 0;
  } catch {
    return false;
  }
}

export function MachineInviteQr({ value }: { value: string }) {
  const { t } = useTranslation();
  return useMemo(() => hasCode(value), [value]) ? (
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
