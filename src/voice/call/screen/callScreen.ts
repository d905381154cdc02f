import { createStore } from 'zustand/vanilla';
import { singleFlight } from '@/model/async/singleFlight';
import { readable } from '@/model/screen/screenModel';
import type { VoiceChiefStartParams } from '@/voice/call/callLine';
import type { VoiceChiefCall } from '@/voice/call/voiceChiefCall';
import type { VoiceChiefController } from '@/voice/call/voiceChiefController';

interface CallScreenPorts {
  askConsent(): Promise<boolean>;
  leave(): void;
}

interface CallScreenState {
  call?: VoiceChiefCall;
  /** Whether a link has opened the screen. The call then begins only when the person presses a button. */
  isOffered: boolean;
}

/**
 * The model of the call's screen. The call's mode is "full" while this screen is in front, and "floating"
 * after the person has left the screen in any way.
 */
export function createCallScreen(
  controller: VoiceChiefController,
  params: VoiceChiefStartParams,
  ports: CallScreenPorts,
) {
  // The store keeps an ended call, so that the screen fades out with what it last showed.
  const store = createStore<CallScreenState>(() => ({
    call: controller.getState().call,
    isOffered: false,
  }));
  const askConsent = singleFlight(ports.askConsent);
  let isInFront = false;
  /** Whether the person has pressed a button for this call. */
  let isAskedFor = false;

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
    isAskedFor = true;
    store.setState({ isOffered: false });
    const allowed = await askConsent();
    if (allowed && isInFront) controller.startCall(params);
    else leave();
  }

  return {
    ...readable(store),
    begin,

    focus() {
      isInFront = true;
      isAskedFor = controller.takeRequest() || isAskedFor;
      const unsubscribe = controller.subscribe(follow);
      follow();
      if (controller.getState().call) controller.restoreCall();
      else if (isInFront && isAskedFor) void begin();
      else if (isInFront) store.setState({ isOffered: true });
      return () => {
        isInFront = false;
        // Drops the request of a second tap on the call button, which must not start another call later.
        controller.takeRequest();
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
      // The controller clears an ended call. `follow` then closes the screen.
      await call.end({ feedback: true }).catch(controller.clearCall);
    },
  };
}
