import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AboveModalsContext } from '@/ui/modal/AppModal';
import { useSettled } from '@/ui/time/useSettled';
import { useModel, useModelState } from '@/ui/useModel';
import { VoiceChiefFloatingHost } from './bubble/VoiceChiefFloatingHost';
import { deviceCallPorts } from './deviceCallPorts';
import { useVoiceChiefController, VoiceChiefContext } from './useVoiceChiefController';
import { createVoiceChiefController, isFull } from './voiceChiefController';

const nothing = () => null;

/** Stands around all routes: a link may lay one over the signed-in frame while a call goes on. */
export function VoiceChiefCallProvider({ children }: { children: ReactNode }) {
  const [, controller] = useModel(() => createVoiceChiefController(deviceCallPorts), [], {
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
 * Lies over all screens for a moment when a call's screen comes or goes. The second half of a double tap
 * on "End call", for example, would otherwise press what has come to light beneath that button.
 */
function SecondTapCover() {
  const isSettled = useSettled(useModelState(useVoiceChiefController(), isFull));
  return isSettled ? null : <View style={StyleSheet.absoluteFill} />;
}
