import type { ReactNode } from 'react';
import { AboveSheetsContext } from '@/ui/AboveSheets';
import { useModel } from '@/ui/useModel';
import { VoiceChiefFloatingHost } from './bubble/VoiceChiefFloatingHost';
import { deviceCallPorts } from './deviceCallPorts';
import { VoiceChiefContext } from './useVoiceChiefController';
import { createVoiceChiefController } from './voiceChiefController';

const nothing = () => null;

/** A call lasts no longer than this stays mounted. */
export function VoiceChiefCallProvider({ children }: { children: ReactNode }) {
  const [, controller] = useModel(() => createVoiceChiefController(deviceCallPorts), [], {
    select: nothing,
  });
  return (
    <VoiceChiefContext value={controller}>
      <AboveSheetsContext value={VoiceChiefFloatingHost}>{children}</AboveSheetsContext>
    </VoiceChiefContext>
  );
}
