import { text } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { VoiceChiefScreen } from './VoiceChiefScreen';

export function VoiceChiefRoute() {
  const { projectHint, incomingCallId, initialPrompt, reason } = useRouteParams();
  return (
    <VoiceChiefScreen
      projectHint={text(projectHint)}
      incomingCallId={text(incomingCallId)}
      initialPrompt={text(initialPrompt)}
      reason={text(reason)}
    />
  );
}
