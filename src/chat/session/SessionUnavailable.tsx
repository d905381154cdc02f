import { useTranslation } from 'react-i18next';
import type { Chat } from '@/chat/chat';
import { WaitingMessages } from '@/chat/queue/WaitingMessages';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { GonePlace } from '@/ui/frame/GonePlace';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import { useModelState } from '@/ui/useModel';

interface Props {
  chat: Chat;
  /** Without it there is no header. */
  onBack?: () => void;
  /** Leads back where there is no header to do it. */
  onLeave?: () => void;
  desktop?: boolean;
}

/** Stands in the place of a conversation that this device does not have. */
export function SessionUnavailable({ chat, onBack, onLeave, desktop }: Props) {
  const { t } = useTranslation();
  const { sessionState, absenceText } = useModelState(chat);
  // Whoever embeds it is there still.
  const isAddressed = !!(onBack || onLeave);
  return (
    <>
      {onBack && <AppPageHeader title={t('chat')} onBack={onBack} />}
      {sessionState === 'failed' ? (
        <LoadState
          state="offline"
          text={t(absenceText)}
          onRetry={chat.session.reload}
          testID="chat-unreachable"
        />
      ) : (
        <>
          {isAddressed && <GonePlace />}
          <LoadState
            state="empty"
            icon="chatbubble-outline"
            title={t('chat_not_found')}
            text={t(absenceText)}
            testID="chat-not-found"
          >
            {onLeave && (
              <Button pill tone="tinted" label={t('back')} onPress={onLeave} testID="chat-leave" />
            )}
          </LoadState>
        </>
      )}
      {/* What has not left this device is nowhere else. */}
      <WaitingMessages chat={chat} desktop={desktop} />
    </>
  );
}
