import { createContext, useContext } from 'react';
import type { VoiceChiefController } from './voiceChiefController';

export const VoiceChiefContext = createContext<VoiceChiefController | undefined>(undefined);

/** The controller of the app's call. Use `useModelState` to subscribe to its state. */
export function useVoiceChiefController(): VoiceChiefController {
  const controller = useContext(VoiceChiefContext);
  if (!controller) throw new Error('There is no VoiceChiefCallProvider above');
  return controller;
}
