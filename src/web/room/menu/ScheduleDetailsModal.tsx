import { useTranslation } from 'react-i18next';
import { lazyPage } from '@/web/frame/lazyPage';
import { WebDialog } from '@/web/frame/WebDialog';

/**
 * The script for this list is downloaded only when the dialog opens. The list has rows that can be swiped,
 * which need more code than the whole page of the room.
 */
const ConversationSchedules = lazyPage(
  async () => (await import('@/schedules/ConversationSchedules')).ConversationSchedules,
);

interface Props {
  roomId: string;
  sessionId?: string;
  /** The names of the agents. The keys are the agents' identity ids. */
  agentNames: Readonly<Record<string, string>>;
  onClose(): void;
}

/**
 * The scheduled tasks of a room, or of one session in it. They belong to the account that is signed in to the
 * app in this browser. Open this only if the account is the guest's own.
 */
export function ScheduleDetailsModal({ onClose, ...tasks }: Props) {
  const { t } = useTranslation();
  return (
    <WebDialog
      title={t('schedules_title')}
      closesBeside={false}
      onClose={onClose}
      testID="room-schedules-dialog"
    >
      <ConversationSchedules {...tasks} showHeading={false} emptyText={t('schedules_empty')} />
    </WebDialog>
  );
}
