import { useTranslation } from 'react-i18next';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { GonePlace } from '@/ui/frame/GonePlace';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import type { ChatSessionContext } from './chatSessionContext';

interface Props extends Pick<ChatSessionContext, 'failureText'> {
  /** Without it there is no header. */
  onBack?: () => void;
  /** Leads on where there is no header to do it. */
  onLeave?: () => void;
  /** Given where the service could not be asked. Without it, it has said that there is none. */
  onRetry?: () => void;
}

/** Stands in the place of a conversation that this device does not have. */
export function SessionUnavailable({ failureText, onBack, onLeave, onRetry }: Props) {
  const { t } = useTranslation();
  // Whoever embeds it is there still.
  const isAddressed = !!(onBack || onLeave);
  return (
    <>
      {onBack && <AppPageHeader title={t('chat')} onBack={onBack} />}
      {isAddressed && !onRetry && <GonePlace />}
      {onRetry ? (
        <LoadState
          state="offline"
          text={t(failureText)}
          onRetry={onRetry}
          testID="chat-unreachable"
        />
      ) : (
        <LoadState
          state="empty"
          icon="chatbubble-outline"
          title={t('chat_not_found')}
          text={t('chat_not_found_hint')}
          testID="chat-not-found"
        >
          {onLeave && (
            <Button pill tone="tinted" label={t('back')} onPress={onLeave} testID="chat-leave" />
          )}
        </LoadState>
      )}
    </>
  );
}
