import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import { invitationHref } from '@/machines/pairing/machineCode';
import type { Claim } from '@/machines/pairing/pairingClaim';
import { readable } from '@/model/screen/screenModel';
import type { Dialogs } from '@/platform/dialogs/types';
import {
  getScanSuccessTranslationKey,
  isScannerEnabled,
  parseScanPayload,
  type ScanPayload,
} from '@/service/scanPayload';
import { createScanApproval, type ScanRequest } from './scanApproval';

/**
 * idle ─ a code ─▶ processing ─┬─ granted ─▶ completed: the alert leads back, or to a paired machine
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
  /** The picture's URI, or null if none was chosen. */
  pickPicture(): Promise<string | null>;
  readQrCodes(uri: string): Promise<string[]>;
  replaceRoute(href: string | { pathname: string; params: Record<string, string> }): void;
  goBack(): void;
  /** Closes the scanner after a pairing, and shows what comes next. */
  leavePairing(claim: Claim): void;
}

/** A code that the camera hasn't reported for this long is no longer in view. */
const OUT_OF_VIEW_MS = 1500;

/** The model of the scan screen. It does what a code asks for, and only once. */
export function createScanVisit(host: ScanHost) {
  const { t } = host;
  const store = createStore<ScanState>()(() => ({
    processing: false,
    completed: false,
    error: '',
  }));
  let hasLeft = false;
  /** The codes that were handled without success, and when the camera last saw one of them. */
  const refused = { texts: new Set<string>(), seenAt: 0 };

  const approval = createScanApproval(
    t,
    async (question) => !hasLeft && host.confirm({ ...question, cancelLabel: t('cancel') }),
  );

  async function carryOut(request: ScanRequest): Promise<void> {
    try {
      const granted = await approval.grant(request);
      store.setState({ processing: false, completed: !!granted });
      if (!granted || hasLeft) return;
      const { paired } = granted;
      const ok = {
        text: t('ok'),
        onPress: paired ? () => host.leavePairing(paired) : host.goBack,
      };
      host.alert(t(getScanSuccessTranslationKey(request.kind)), undefined, [ok], {
        requiresChoice: true,
      });
    } catch (error) {
      store.setState({ processing: false, error: approval.failureText(request, error) });
    }
  }

  async function handle(payload: ScanPayload): Promise<void> {
    if (hasLeft) return;
    store.setState({ processing: true, error: '' });
    if (payload.kind === 'room' || payload.kind === 'share') {
      host.replaceRoute(invitationHref(payload));
    } else {
      await carryOut(payload);
    }
  }

  /**
   * Whether this code has failed or was declined, and has stayed in view ever since. Such a code is ignored.
   */
  function isRefusedInView(text: string): boolean {
    if (performance.now() - refused.seenAt >= OUT_OF_VIEW_MS) refused.texts.clear();
    if (!refused.texts.has(text)) return false;
    refused.seenAt = performance.now();
    return true;
  }

  /** The first valid code of a picture, or the reason why there is none. */
  async function readPicture(): Promise<ScanPayload | string> {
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

    /** Called when the screen closes. After this, no question, message or screen appears any more. */
    stop() {
      hasLeft = true;
    },

    /** The camera reports a code with every frame that contains it. */
    async handleCameraCode(text: string): Promise<void> {
      if (!isScannerEnabled(store.getState()) || isRefusedInView(text)) return;
      const payload = parseScanPayload(text);
      if (!payload) return;
      await handle(payload);
      refused.texts.add(text);
      refused.seenAt = performance.now();
    },

    async handlePickQrImage(): Promise<void> {
      if (!isScannerEnabled(store.getState())) return;
      store.setState({ processing: true, error: '' });
      const found = await readPicture().catch(() => t('scan_image_failed'));
      if (typeof found === 'string') store.setState({ processing: false, error: found });
      else await handle(found);
    },

    /** Removes the error, and allows another attempt with the code in view. */
    clearError(): void {
      refused.texts.clear();
      store.setState({ error: '' });
    },
  };
}
