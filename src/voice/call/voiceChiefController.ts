import { createStore } from 'zustand/vanilla';
import { onAiDataConsentsRevoked } from '@/consent/aiDataConsent';
import { readable } from '@/model/screen/screenModel';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { Position } from './bubble/overlayGeometry';
import type { VoiceChiefStartParams } from './callLine';
import { type CallPorts, createVoiceChiefCall, type VoiceChiefCall } from './voiceChiefCall';

/**
 *   no call ──startCall──▶ "full" ◀──restoreCall, minimizeCall──▶ "floating"
 *      ▲                     └──────────────────┬─────────────────────┘
 *      └── clearCall: the call has ended, or its account has gone
 */
interface VoiceChiefControllerState {
  call?: VoiceChiefCall;
  mode: 'full' | 'floating';
  /** Where the bubble's top left corner lies; it outlasts the call. */
  floatingPosition?: Position;
}

export type VoiceChiefController = ReturnType<typeof createVoiceChiefController>;

export const isMinimized = ({ call, mode }: VoiceChiefControllerState): boolean =>
  !!call && mode === 'floating';

export const isFull = ({ call, mode }: VoiceChiefControllerState): boolean =>
  !!call && mode === 'full';

const PARAMS = ['projectHint', 'incomingCallId', 'initialPrompt', 'reason'] as const;

const areStartParamsEqual = (a: VoiceChiefStartParams, b: VoiceChiefStartParams) =>
  PARAMS.every((name) => a[name] === b[name]);

/**
 * Holds the one call of the app, above all screens. Its state does not change with the state of the
 * call.
 */
export function createVoiceChiefController(ports: CallPorts) {
  const store = createStore<VoiceChiefControllerState>(() => ({ mode: 'full' }));
  const { getState, setState } = store;
  let heldParams: VoiceChiefStartParams = {};
  let isAskedFor = false;
  let subscriptions: (() => void)[] = [];

  function clearCall() {
    for (const unsubscribe of subscriptions.splice(0)) unsubscribe();
    void getState().call?.dispose();
    setState({ call: undefined, mode: 'full' });
  }

  function createCall() {
    const call = createVoiceChiefCall(ports);
    subscriptions = [
      call.subscribe(({ state }) => state === 'ended' && clearCall()),
      useAuthStore.subscribe(({ user, token }, before) => {
        if (!token || user?.id !== before.user?.id) clearCall();
        else if (token !== before.token) call.renewToken(token);
      }),
      onAiDataConsentsRevoked((accountId) => {
        if (accountId === useAuthStore.getState().user?.id) void call.end();
      }),
    ];
    return call;
  }

  return {
    ...readable(store),
    stop: clearCall,
    clearCall,

    /** The person has pressed a call button, and the call's screen is about to open. */
    askForCall() {
      isAskedFor = true;
    },
    /** Whether a person has asked for the call. A link on any web page can open the call's screen too. */
    takeRequest(): boolean {
      const wasAskedFor = isAskedFor;
      isAskedFor = false;
      return wasAskedFor;
    },

    startCall(params: VoiceChiefStartParams) {
      const { token } = useAuthStore.getState();
      if (!token) return;
      const running = getState().call;
      const call = running ?? createCall();
      setState({ call, mode: 'full' });
      if (running && areStartParamsEqual(params, heldParams)) return;
      heldParams = params;
      call.connect(params, token);
    },

    minimizeCall: () => setState({ mode: 'floating' }),
    restoreCall: () => setState({ mode: 'full' }),
    setFloatingPosition: (floatingPosition: Position) => setState({ floatingPosition }),
  };
}
