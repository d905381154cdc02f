import { createContext, useContext } from 'react';
import type { VoiceChiefController } from './voiceChiefController';

export const VoiceChiefContext = createContext<VoiceChiefController | undefined>(undefined);

/** Inside the signed-in frame. Follow it with `useModelState`. */
export function useVoiceChiefController(): VoiceChiefController {
  const controller = useContext(VoiceChiefContext);
  if (!controller) throw new Error('Calls are made inside the signed-in frame');
  return controller;
}
