import { createStore } from 'zustand/vanilla';
import { singleFlight } from '@/model/async/singleFlight';
import { readable } from '@/model/screen/screenModel';
import type { VoiceChiefStartParams } from '@/voice/call/callLine';
import type { VoiceChiefCall } from '@/voice/call/voiceChiefCall';
import type { VoiceChiefController } from '@/voice/call/voiceChiefController';

export interface CallScreenPorts {
  askConsent(): Promise<boolean>;
  leave(): void;
}

/** While its screen is in front a call is "full", and however that ends, it is "floating". */
export function createCallScreen(
  controller: VoiceChiefController,
  params: VoiceChiefStartParams,
  ports: CallScreenPorts,
) {
  // It keeps an ended call, so that the screen fades out with what it last showed.
  const store = createStore<{ call?: VoiceChiefCall }>(() => ({
    call: controller.getState().call,
  }));
  const askConsent = singleFlight(ports.askConsent);
  let isInFront = false;

  function leave() {
    if (!isInFront) return;
    isInFront = false;
    ports.leave();
  }

  function follow() {
    const { call } = controller.getState();
    if (call) store.setState({ call });
    else if (store.getState().call) leave();
  }

  async function begin() {
    const allowed = await askConsent();
    if (allowed && isInFront) controller.startCall(params);
    else leave();
  }

  return {
    ...readable(store),

    focus() {
      isInFront = true;
      const unsubscribe = controller.subscribe(follow);
      follow();
      if (controller.getState().call) controller.restoreCall();
      else if (isInFront) void begin();
      return () => {
        isInFront = false;
        unsubscribe();
        controller.minimizeCall();
      };
    },

    minimize() {
      controller.minimizeCall();
      leave();
    },

    async hangUp() {
      const { call } = controller.getState();
      if (!call) return leave();
      // An ended call is cleared by the controller, and that makes the screen leave.
      await call.end({ feedback: true }).catch(controller.clearCall);
    },
  };
}
