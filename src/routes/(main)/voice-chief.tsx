import { text } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { VoiceChiefScreen } from '@/voice/call/screen/VoiceChiefScreen';

export default function VoiceChiefRoute() {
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
