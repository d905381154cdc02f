import type { ReactNode } from 'react';
import { AboveModalsContext } from '@/ui/modal/AppModal';
import { useModel } from '@/ui/useModel';
import { VoiceChiefFloatingHost } from './bubble/VoiceChiefFloatingHost';
import { deviceCallPorts } from './deviceCallPorts';
import { VoiceChiefContext } from './useVoiceChiefController';
import { createVoiceChiefController } from './voiceChiefController';

const nothing = () => null;

/** Stands around all routes: a link may lay one over the signed-in frame while a call goes on. */
export function VoiceChiefCallProvider({ children }: { children: ReactNode }) {
  const [, controller] = useModel(() => createVoiceChiefController(deviceCallPorts), [], {
    select: nothing,
  });
  return (
    <VoiceChiefContext value={controller}>
      <AboveModalsContext value={VoiceChiefFloatingHost}>{children}</AboveModalsContext>
      <VoiceChiefFloatingHost />
    </VoiceChiefContext>
  );
}
