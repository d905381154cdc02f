import { useTranslation } from 'react-i18next';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { InvitationBody } from '@/ui/status/InvitationBody';
import { CommandText } from '@/ui/text/CommandText';
import type { VoiceChiefStartParams } from '@/voice/call/callLine';

interface Props {
  params: VoiceChiefStartParams;
  onCall(): void;
  onBack(): void;
}

/** A call that a link proposes, with all the texts that the assistant would get from the link. */
export function CallOffer({ params, onCall, onBack }: Props) {
  const { t } = useTranslation();
  const words = Object.values(params).filter((text) => text?.trim());
  return (
    <Screen
      scrolls
      header={<AppPageHeader title={t('voice_chief_title')} onBack={onBack} />}
      testID="call-offer"
    >
      <InvitationBody icon="call-outline">
        {words.length > 0 && (
          <Card>
            {words.map((text, index) => (
              <CommandText key={index}>{text}</CommandText>
            ))}
          </Card>
        )}
        <Button label={t('voice_chief_call_action')} onPress={onCall} testID="call-accept" />
      </InvitationBody>
    </Screen>
  );
}
