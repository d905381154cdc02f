import { useTranslation } from 'react-i18next';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';
import { type DesktopRoomConfirmAction, describeConfirmation } from './confirmation';

interface Props {
  action: DesktopRoomConfirmAction | null;
  busy: boolean;
  failed: boolean;
  onCancel(): void;
  onConfirm(): void;
}

export function DesktopRoomConfirmDialog({ action, failed, ...dialog }: Props) {
  const { t } = useTranslation();
  if (!action) return null;
  return (
    <DesktopConfirmation
      {...dialog}
      {...describeConfirmation(t, action)}
      confirmLabel={t('confirm')}
      cancelLabel={t('cancel')}
      error={failed ? t('spaces_manage_action_failed') : null}
      testID="desktop-room-confirm-dialog"
    />
  );
}
