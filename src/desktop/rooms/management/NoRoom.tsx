import { useTranslation } from 'react-i18next';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { RecordGone } from '@/ui/frame/RecordGone';
import { LoadState } from '@/ui/status/LoadState';
import type { RoomManagementState } from './managedRoom';
import type { RoomManagement } from './roomManagement';

interface Props {
  state: RoomManagementState;
  management: RoomManagement;
  onBack(): void;
}

/** Replaces a page while there is no room to show. */
export function NoRoom({ state, management, onBack }: Props) {
  const { t } = useTranslation();
  if (state.failure === 'unavailable') {
    return (
      <DesktopStateCard
        role="alert"
        icon="lock-closed-outline"
        title={t('spaces_unavailable_title')}
        body={t('spaces_unavailable_body')}
        testID="desktop-room-unavailable"
      >
        <RecordGone />
        <DesktopMachineAction compact label={t('back')} onPress={onBack} />
      </DesktopStateCard>
    );
  }
  if (!state.failure) return <LoadState state="loading" />;
  return (
    <DesktopStateCard
      role="alert"
      icon="warning-outline"
      iconTone="error"
      title={t('spaces_manage_load_failed')}
    >
      <DesktopMachineAction
        compact
        label={t('retry')}
        busy={state.loading}
        onPress={management.reload}
      />
    </DesktopStateCard>
  );
}
