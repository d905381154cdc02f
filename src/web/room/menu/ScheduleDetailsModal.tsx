import { useTranslation } from 'react-i18next';
import { SignInRestored } from '@/web/account/SignInRestored';
import { pageOnUse } from '@/web/frame/pageOnUse';
import { WebDialog } from '@/web/frame/WebDialog';

/** Its rows can be swiped, and what that takes is larger than the whole room. */
const ConversationSchedules = pageOnUse(
  async () => (await import('@/schedules/ConversationSchedules')).ConversationSchedules,
);

interface Props {
  roomId: string;
  sessionId?: string;
  /** By the ids of agent identities. */
  agentNames: Readonly<Record<string, string>>;
  onClose(): void;
}

/**
 * The scheduled tasks of a room, or of one session in it. The service shows them to an account alone, so
 * only a browser that is signed in to the app has them.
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
        <ConversationSchedules {...tasks} showHeading={false} />
      </SignInRestored>
    </WebDialog>
  );
}
