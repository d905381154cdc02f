import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import { invitationHref, REFUSED_CODE } from '@/machines/pairing/machineCode';
import { createPairingClaim } from '@/machines/pairing/pairingClaim';
import { readable } from '@/model/screen/screenModel';
import type { Dialogs } from '@/platform/dialogs/types';
import {
  getScanSuccessTranslationKey,
  isScannerEnabled,
  parseScanPayload,
  type ScanPayload,
} from '@/service/scanPayload';
import { confirmQrLogin, confirmRoomAccess, previewRoomAccess } from '@/service/sign-in/approvals';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { reloadMachines } from '@/sync/account/reloadMachines';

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
  /** A second try of the pairing code that the person has said yes to is not asked about. */
  let approvedToken: string | null = null;
  const pairing = createPairingClaim({ ...machineAccountClient, reloadMachines });
  /** The codes that failed or were declined, and when the camera last saw one of them. */
  const held = { texts: new Set<string>(), seenAt: 0 };

  const ask = async (title: string, message: string, yes = t('room_browser_approve_action')) =>
    !hasLeft && host.confirm({ title, message, confirmLabel: yes, cancelLabel: t('cancel') });

  async function pair(token: string): Promise<void> {
    const isCurrent = whileSameAccount();
    await pairing.claim(token);
    if (isCurrent()) await reloadMachines();
  }

  /** False when the person said no. Nobody can tell a code by its look, so each is asked about. */
  async function grant(request: Request): Promise<boolean> {
    if (request.kind === 'roomAccess') {
      const { roomName: name } = await previewRoomAccess(request.roomId, request.token);
      const title = t('room_browser_approve_title', { name });
      if (!(await ask(title, t('room_browser_approve_body')))) return false;
      await confirmRoomAccess(request.roomId, request.token);
    } else if (request.kind === 'login') {
      if (!(await ask(t('scan_login_approve_title'), t('scan_login_approve_body')))) return false;
      await confirmQrLogin(request.token);
    } else {
      // A claim may sign a computer in as well, and any stray text passes for a pairing code.
      const isApproved =
        request.token === approvedToken ||
        (await ask(
          t('scan_pair_approve_title'),
          t('scan_pair_approve_body'),
          t('confirm_add_machine'),
        ));
      if (!isApproved) return false;
      approvedToken = request.token;
      await pair(request.token);
    }
    return true;
  }

  function failureText({ kind, token }: Request, error: unknown): string {
    return t(
      kind === 'pair' ? pairing.failureOf(token, error, REFUSED_CODE.scanned) : 'qr_confirm_failed',
    );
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

  async function follow(payload: ScanPayload): Promise<void> {
    if (hasLeft) return;
    store.setState({ processing: true, error: '' });
    if (payload.kind === 'room' || payload.kind === 'share') {
      host.replaceRoute(invitationHref(payload));
    } else {
      await carryOut(payload);
    }
  }

  /** Or a code that is still held up would bring its question or its request back at once. */
  function isStillHeldUp(text: string): boolean {
    if (Date.now() - held.seenAt >= OUT_OF_VIEW_MS) held.texts.clear();
    if (!held.texts.has(text)) return false;
    held.seenAt = Date.now();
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
    ...readable(store),

    start() {
      hasLeft = false;
    },

    /** From now on nothing is asked, announced or opened over another screen. */
    stop() {
      hasLeft = true;
    },

    /** The camera reports a code with every frame that shows it. */
    async handleCameraCode(text: string): Promise<void> {
      if (!isScannerEnabled(store.getState()) || isStillHeldUp(text)) return;
      const payload = parseScanPayload(text);
      if (!payload) return;
      await follow(payload);
      held.texts.add(text);
      held.seenAt = Date.now();
    },

    async handlePickQrImage(): Promise<void> {
      if (!isScannerEnabled(store.getState())) return;
      store.setState({ processing: true, error: '' });
      const found = await readPicture().catch(() => t('scan_image_failed'));
      if (typeof found === 'string') store.setState({ processing: false, error: found });
      else await follow(found);
    },

    /** A code that is still in view is then tried again. */
    clearError(): void {
      held.texts.clear();
      store.setState({ error: '' });
    },
  };
}
