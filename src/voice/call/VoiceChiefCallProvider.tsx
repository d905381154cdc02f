import { usePathname } from 'expo-router';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { i18n } from '@/i18n/setup';
import { openCallNotification } from '@/platform/audio/callNotification';
import { createPcmPlayer } from '@/platform/audio/pcmPlayer';
import { createPcmRecorder } from '@/platform/audio/pcmRecorder';
import { vibrate } from '@/platform/vibration';
import { getProfile } from '@/service/sign-in/profile';
import { openRelaySocket } from '@/sync/relay/connection/relaySocket';
import { AboveModalsContext } from '@/ui/modal/AppModal';
import { useSettled } from '@/ui/time/useSettled';
import { useModel, useModelState } from '@/ui/useModel';
import { VoiceChiefFloatingHost } from './bubble/VoiceChiefFloatingHost';
import { useVoiceChiefController, VoiceChiefContext } from './useVoiceChiefController';
import type { CallPorts } from './voiceChiefCall';
import { createVoiceChiefController, isFull } from './voiceChiefController';

const ports: CallPorts = {
  openSocket: openRelaySocket,
  checkToken: getProfile,
  createRecorder: createPcmRecorder,
  createPlayer: createPcmPlayer,
  openNotification: (call) =>
    openCallNotification(
      {
        title: i18n.t('voice_chief_call'),
        text: i18n.t('voice_chief_goes_on_locked'),
        mute: i18n.t('voice_chief_mute'),
        unmute: i18n.t('voice_chief_unmute'),
      },
      call,
    ),
  vibrate,
};

/** Selects no state, so that changes of a call don't redraw the whole app. */
const nothing = () => null;

/** Provides the app's call to all routes, also to those outside "(main)", which a link can open. */
export function VoiceChiefCallProvider({ children }: { children: ReactNode }) {
  const [, controller] = useModel(() => createVoiceChiefController(ports), [], {
    select: nothing,
  });
  return (
    <VoiceChiefContext value={controller}>
      <AboveModalsContext value={VoiceChiefFloatingHost}>{children}</AboveModalsContext>
      <SecondTapCover />
      <VoiceChiefFloatingHost />
    </VoiceChiefContext>
  );
}

/**
 * Covers all screens for a moment when the call's screen opens or closes, and when a call begins there.
 * Otherwise a double tap on "End call", for example, would also press what is beneath that button.
 */
function SecondTapCover() {
  const isOnScreen = usePathname() === '/voice-chief';
  const isInCall = useModelState(useVoiceChiefController(), isFull);
  const isSettled = useSettled(`${isOnScreen} ${isInCall}`, true);
  return isSettled ? null : <View style={StyleSheet.absoluteFill} />;
}
