import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import { apiErrorStatus } from '@/model/apiErrorStatus';
import { useMachinesStore } from '@/model/stores/machinesStore';
import type { Dialogs } from '@/platform/dialogs/types';
import { apiPath } from '@/service/apiRequests';
import { confirmQrLogin, confirmRoomAccess, previewRoomAccess } from '@/service/approvals';
import { useAuthStore } from '@/service/authStore';
import {
  getScanSuccessTranslationKey,
  isScannerEnabled,
  parseScanPayload,
  type ScanPayload,
} from '@/service/scanPayload';
import { machineAccountClient } from '@/sync/account/machineAccountClient';

/**
 * idle ─ a code ─▶ processing ─┬─ granted ─▶ completed: the alert leads back
 *   ▲                          ├─ a link ──▶ the screen is replaced
 *   └── failed, or declined ───┘
 */
export interface ScanState {
  processing: boolean;
  completed: boolean;
  error: string;
}

export interface ScanHost extends Pick<Dialogs, 'alert' | 'confirm'> {
  t: TFunction;
  requestPhotoAccess(): Promise<boolean>;
  /** The picture's address; null when none was chosen. */
  pickPicture(): Promise<string | null>;
  readQrCodes(uri: string): Promise<string[]>;
  replaceRoute(href: string | { pathname: string; params: Record<string, string> }): void;
  goBack(): void;
}

/** The payloads that are dealt with here; links have screens of their own. */
type Request = Exclude<ScanPayload, { kind: 'room' | 'share' }>;

/** A code that the camera has not reported for this long has been taken away. */
const OUT_OF_VIEW_MS = 1500;

/** One visit of the scan screen: what each code does, and that it does it once. */
export function createScanVisit(host: ScanHost) {
  const { t } = host;
  const store = createStore<ScanState>()(() => ({
    processing: false,
    completed: false,
    error: '',
  }));
  let hasLeft = false;
  /** Claims can't be repeated: the same code again only fetches the list. */
  let claimedToken: string | null = null;
  let failedInView: { text: string; seenAt: number } | null = null;

  const ask = async (title: string, message: string) =>
    !hasLeft &&
    host.confirm({
      title,
      message,
      confirmLabel: t('room_browser_approve_action'),
      cancelLabel: t('cancel'),
    });

  async function pair(token: string): Promise<void> {
    const accountId = useAuthStore.getState().user?.id;
    if (token !== claimedToken) await machineAccountClient.claimPair(token);
    claimedToken = token;
    const machines = await machineAccountClient.listMachines();
    if (useAuthStore.getState().user?.id !== accountId) return;
    useMachinesStore.getState().setMachines(machines ?? []);
  }

  /** False when the person said no. */
  async function grant(request: Request): Promise<boolean> {
    if (request.kind === 'roomAccess') {
      const { roomName: name } = await previewRoomAccess(request.roomId, request.token);
      const title = t('room_browser_approve_title', { name });
      if (!(await ask(title, t('room_browser_approve_body')))) return false;
      await confirmRoomAccess(request.roomId, request.token);
    } else if (request.kind === 'login') {
      // Nobody can tell a code by its look, and this one hands over the whole account.
      if (!(await ask(t('scan_login_approve_title'), t('scan_login_approve_body')))) return false;
      await confirmQrLogin(request.token);
    } else {
      await pair(request.token);
    }
    return true;
  }

  function failureText({ kind, token }: Request, error: unknown): string {
    if (kind !== 'pair') return (error instanceof Error && error.message) || t('qr_confirm_failed');
    if (token === claimedToken) return t('setup_claim_refresh_failed');
    return t(apiErrorStatus(error) === 401 ? 'pair_auth_expired' : 'pair_failed');
  }

  async function carryOut(request: Request): Promise<void> {
    try {
      const completed = await grant(request);
      store.setState({ processing: false, completed });
      if (!completed || hasLeft) return;
      const ok = { text: t('ok'), onPress: host.goBack };
      host.alert(t(getScanSuccessTranslationKey(request.kind)), undefined, [ok], { insists: true });
    } catch (error) {
      store.setState({ processing: false, error: failureText(request, error) });
    }
  }

  async function start(payload: ScanPayload): Promise<void> {
    if (hasLeft) return;
    store.setState({ processing: true, error: '' });
    if (payload.kind === 'room') {
      const params = { roomId: payload.roomId, invite: payload.inviteToken };
      host.replaceRoute({ pathname: '/(main)/room-join', params });
    } else if (payload.kind === 'share') {
      host.replaceRoute(apiPath`/machine-invites/${payload.token}`);
    } else {
      await carryOut(payload);
    }
  }

  /** Or the error of a code that is still held up would flicker by, with a request each time. */
  function hasFailedAndStaysInView(text: string): boolean {
    if (!store.getState().error || failedInView?.text !== text) return false;
    if (Date.now() - failedInView.seenAt >= OUT_OF_VIEW_MS) return false;
    failedInView.seenAt = Date.now();
    return true;
  }

  /** The first code of a picture that means something, or why there is none. */
  async function readPicture(): Promise<ScanPayload | string> {
    if (!(await host.requestPhotoAccess())) return t('scan_photo_permission');
    const uri = await host.pickPicture();
    if (!uri) return '';
    const payloads = (await host.readQrCodes(uri)).map(parseScanPayload);
    return payloads.find((payload) => payload !== null) ?? t('scan_image_invalid');
  }

  return {
    store,

    /** After the returned function nothing is asked, announced or opened over another screen. */
    mount(): () => void {
      hasLeft = false;
      return () => {
        hasLeft = true;
      };
    },

    /** The camera reports a code with every frame that shows it. */
    async handleCameraCode(text: string): Promise<void> {
      if (!isScannerEnabled(store.getState()) || hasFailedAndStaysInView(text)) return;
      const payload = parseScanPayload(text);
      if (!payload) return;
      await start(payload);
      failedInView = { text, seenAt: Date.now() };
    },

    async handlePickQrImage(): Promise<void> {
      if (!isScannerEnabled(store.getState())) return;
      store.setState({ processing: true, error: '' });
      const found = await readPicture().catch(() => t('scan_image_failed'));
      if (typeof found === 'string') store.setState({ processing: false, error: found });
      else await start(found);
    },

    clearError: () => store.setState({ error: '' }),
  };
}
