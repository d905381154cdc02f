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
 *      └── clearCall: the call has ended, or the person has signed out
 */
interface VoiceChiefControllerState {
  call?: VoiceChiefCall;
  mode: 'full' | 'floating';
  /** The bubble's top left corner. It is kept for the next call. */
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
 * Creates the app's call and keeps it while the person moves between screens. There is only one call at a
 * time. The call's own state is in `call`.
 */
export function createVoiceChiefController(ports: CallPorts) {
  const store = createStore<VoiceChiefControllerState>(() => ({ mode: 'full' }));
  const { getState, setState } = store;
  let lastParams: VoiceChiefStartParams = {};
  let isAskedFor = false;
  let subscriptions: (() => void)[] = [];

  function clearCall() {
    for (const unsubscribe of subscriptions.splice(0)) unsubscribe();
    void getState().call?.dispose();
    setState({ call: undefined, mode: 'full' });
  }

  function createCall() {
    const call = createVoiceChiefCall(ports, () => getState().mode === 'full');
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

    /** Call this when the person has pressed a call button, before opening the call's screen. */
    askForCall() {
      isAskedFor = true;
    },
    /**
     * Returns whether a call button was pressed since the last call of this function. If not, a link has
     * opened the call's screen. The link may come from any web page, so the person has to confirm the call.
     */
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
      // With other parameters, a running call is connected again.
      if (running && areStartParamsEqual(params, lastParams)) return;
      lastParams = params;
      call.connect(params, token);
    },

    minimizeCall: () => setState({ mode: 'floating' }),
    restoreCall: () => setState({ mode: 'full' }),
    setFloatingPosition: (floatingPosition: Position) => setState({ floatingPosition }),
  };
}
