import { useTranslation } from 'react-i18next';
import { SignInRestored } from '@/web/account/SignInRestored';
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
 * The scheduled tasks of a room, or of one session in it. The service shows them to accounts only,
 * so a guest whose browser is not signed in to the app does not see them.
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
      <SignInRestored>
        <ConversationSchedules {...tasks} showHeading={false} emptyText={t('schedules_empty')} />
      </SignInRestored>
    </WebDialog>
  );
}
