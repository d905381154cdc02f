import { createPcmPlayer } from '@/platform/audio/pcmPlayer';
import { createPcmRecorder } from '@/platform/audio/pcmRecorder';
import { vibrate } from '@/platform/vibration';
import { getProfile } from '@/service/sign-in/profile';
import { openRelaySocket } from '@/sync/relay/connection/relaySocket';
import type { CallPorts } from './voiceChiefCall';

export const deviceCallPorts: CallPorts = {
  openSocket: openRelaySocket,
  checkToken: getProfile,
  createRecorder: createPcmRecorder,
  createPlayer: createPcmPlayer,
  vibrate,
};
