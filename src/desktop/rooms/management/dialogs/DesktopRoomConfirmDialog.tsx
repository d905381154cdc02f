/*
 * Turns a pending room change into a confirmation prompt: describeConfirmation supplies the title,
 * body and destructive flag, while the busy flag and both callbacks pass straight through.
 */
import { useTranslation } from 'react-i18next';
import type { ChangeFailure } from '@/rooms/settings/changeFailure';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';
import { type DesktopRoomConfirmAction, describeConfirmation } from './confirmation';

interface Props {
  action: DesktopRoomConfirmAction | null;
  busy: boolean;
  /**
   * A translation key that becomes the prompt's error text; null shows no error.
   */
  failure: ChangeFailure | null;
  onCancel(): void;
  onConfirm(): void;
}

export function DesktopRoomConfirmDialog({ action, failure, ...dialog }: Props) {
  const { t } = useTranslation();
  if (!action) return null;
  return (
    <DesktopConfirmation
      {...dialog}
      {...describeConfirmation(t, action)}
      confirmLabel={t('confirm')}
      cancelLabel={t('cancel')}
      error={failure && t(failure)}
      testID="desktop-room-confirm-dialog"
    />
  );
}
