import { useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { surface } from '@/platform/surface';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { useModelState } from '@/ui/useModel';
import { useVoiceChiefController } from './useVoiceChiefController';
import { isMinimized } from './voiceChiefController';

/** Opens a call from a header. While one is minimised, its bubble is the way back to it. */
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
