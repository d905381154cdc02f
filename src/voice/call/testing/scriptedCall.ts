import { vi } from 'vitest';
import type { CallNotification } from '@/platform/audio/callNotification/types';
import { createMicrophone } from '@/platform/audio/microphone';
import { createPcmPlayer } from '@/platform/audio/pcmPlayer';
import { createPcmRecorder } from '@/platform/audio/pcmRecorder';
import { scriptedDevice } from '@/platform/audio/testing/scriptedDevice';
import { scriptedSockets } from '@/sync/relay/connection/testing/scriptedSockets';
import type { MutableCall } from '@/voice/call/callSound';

/**
 * The parts of a call, for tests with a fake clock. Recorder and player are real, but the device and the
 * service do what the test says.
 */
export function scriptedCall() {
  const wire = scriptedSockets<Record<string, unknown>>({ opensAtOnce: false });
  const { device, script: audio } = scriptedDevice();
  const microphone = createMicrophone(device);
  const notifications = new Set<MutableCall>();
  const ports = {
    openSocket: wire.environment.openSocket,
    checkToken: vi.fn(async () => {}),
    createRecorder: (options: Parameters<typeof createPcmRecorder>[0]) =>
      createPcmRecorder(options, microphone),
    createPlayer: () => createPcmPlayer(device),
    openNotification(call: MutableCall): CallNotification {
      notifications.add(call);
      return { update() {}, close: () => void notifications.delete(call) };
    },
    vibrate: vi.fn(),
  };
  return {
    wire,
    audio,
    ports,
    /** Makes the service accept the newest socket. */
    async answer() {
      wire.latest.opens();
      wire.latest.says({ type: 'ready', outputSampleRate: 24000 });
      await vi.advanceTimersByTimeAsync(0);
    },
    /** The frames of a type that the client has sent, on all its sockets. */
    sent: (type: string) =>
      wire.sockets.flatMap(({ sent }) => sent).filter((frame) => frame.type === type),
    /** What is still open or running. */
    openResources: () => ({
      microphones: audio.microphones.size,
      notifications: notifications.size,
      outputs: audio.outputs,
      sockets: wire.sockets.filter(({ isClosed }) => !isClosed).length,
      timers: vi.getTimerCount(),
    }),
  };
}

export const NOTHING_OPEN = { microphones: 0, notifications: 0, outputs: 0, sockets: 0, timers: 0 };
