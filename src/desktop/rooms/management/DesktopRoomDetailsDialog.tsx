import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DesktopDetailsFrame } from '@/ui/desktop/DesktopDetailsFrame';
import {
  type DesktopRoomManagementPage,
  DesktopRoomManagementPanel,
} from './DesktopRoomManagementPanel';

interface Props {
  roomId: string;
  onClose(): void;
}

const HEIGHTS: Record<DesktopRoomManagementPage, number> = {
  overview: 620,
  invite: 680,
  members: 560,
  manage: 560,
};

const sizeFor = (
  page: DesktopRoomManagementPage,
  { width, height }: { width: number; height: number },
) => ({
  width: Math.min(520, Math.max(320, width - 48)),
  height: Math.min(HEIGHTS[page], Math.max(360, height - (page === 'invite' ? 24 : 48))),
});

/** A dialog with a room's details and management. The dialog is open as long as this component is mounted. */
export function DesktopRoomDetailsDialog({ roomId, onClose }: Props) {
  const { t } = useTranslation();
  const [page, setPage] = useState<DesktopRoomManagementPage>('overview');
  const [isCovered, setIsCovered] = useState(false);
  const back = () => (page === 'overview' ? onClose() : setPage('overview'));
  return (
    <DesktopDetailsFrame
      label={t('spaces_details_accessibility')}
      sizeIn={(window) => sizeFor(page, window)}
      page={page}
      suspended={isCovered}
      onEscape={back}
      onPressBeside={onClose}
      testID="desktop-room-details-dialog"
    >
      <DesktopRoomManagementPanel
        roomId={roomId}
        page={page}
        onClose={onClose}
        showBack={page !== 'overview'}
        onNavigate={setPage}
        onBack={back}
        onUnavailableBack={onClose}
        onExitRoom={onClose}
        onNestedDialogChange={setIsCovered}
      />
    </DesktopDetailsFrame>
  );
}
