import { useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { surface } from '@/platform/surface';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { useModelState } from '@/ui/useModel';
import { useVoiceChiefController } from './useVoiceChiefController';
import { isMinimized } from './voiceChiefController';

/**
 * Starts a call from a header of the phone. Hidden while a call is minimised, because the bubble leads back
 * to that call.
 */
export function CallButton() {
  const { t } = useTranslation();
  const router = useRouter();
  const controller = useVoiceChiefController();
  const hasBubble = useModelState(controller, isMinimized);
  if (hasBubble || surface !== 'phone') return null;
  return (
    <HeaderIconButton
      icon="call-outline"
      iconSize={22}
      label={t('voice_chief_call_action')}
      onPress={() => {
        controller.askForCall();
        router.navigate('/(main)/voice-chief');
      }}
      testID="call-start"
    />
  );
}
