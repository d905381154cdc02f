import type { TFunction } from 'i18next';
import { describeFailure } from '@/i18n/describeFailure';
import { REFUSED_CODE } from '@/machines/pairing/machineCode';
import { type Claim, createPairingClaim } from '@/machines/pairing/pairingClaim';
import { outageOf } from '@/service/http/outage';
import type { ScanPayload } from '@/service/scanPayload';
import { confirmQrLogin, confirmRoomAccess, previewRoomAccess } from '@/service/sign-in/approvals';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { reloadMachines } from '@/sync/account/reloadMachines';

/** The contents of a code that asks for an approval. Codes with an invitation open a screen instead. */
export type ScanRequest = Exclude<ScanPayload, { kind: 'room' | 'share' }>;

type Confirm = (question: {
  title: string;
  message: string;
  confirmLabel: string;
}) => Promise<boolean>;

/** What was granted. `paired` is set if a computer was paired. */
export interface Grant {
  paired?: Claim;
}

/** Grants what a scanned code requests, after the person has confirmed this. */
export function createScanApproval(t: TFunction, confirm: Confirm) {
  const pairing = createPairingClaim(machineAccountClient.claimPair);
  /** The pairing code that the person has confirmed. Trying it once more needs no new confirmation. */
  let approvedToken: string | null = null;

  const ask = (title: string, message: string, confirmLabel = t('room_browser_approve_action')) =>
    confirm({ title, message, confirmLabel });

  async function pair(token: string): Promise<Claim> {
    const isCurrent = whileSameAccount();
    const claim = await pairing.claim(token);
    if (isCurrent()) await reloadMachines();
    return claim;
  }

  /**
   * Asks the person, and then grants what the code requests. Returns null if the person declines. Every
   * code needs a confirmation, because people can't see what is in a QR code.
   */
  async function grant(request: ScanRequest): Promise<Grant | null> {
    if (request.kind === 'roomAccess') {
      const { roomName: name } = await previewRoomAccess(request.roomId, request.token);
      const title = t('room_browser_approve_title', { name });
      if (!(await ask(title, t('room_browser_approve_body')))) return null;
      await confirmRoomAccess(request.roomId, request.token);
    } else if (request.kind === 'login') {
      if (!(await ask(t('scan_login_approve_title'), t('scan_login_approve_body')))) return null;
      await confirmQrLogin(request.token);
    } else {
      // Without this question, any QR code could start a pairing, because unknown texts count as pairing
      // codes. And a pairing may sign a computer in.
      const isApproved =
        request.token === approvedToken ||
        (await ask(
          t('scan_pair_approve_title'),
          t('scan_pair_approve_body'),
          t('confirm_add_machine'),
        ));
      if (!isApproved) return null;
      approvedToken = request.token;
      return { paired: await pair(request.token) };
    }
    return {};
  }

  function failureText({ kind, token }: ScanRequest, error: unknown): string {
    const outage = outageOf(error);
    return kind === 'pair'
      ? t(pairing.failureOf(token, error, outage ?? REFUSED_CODE.scanned))
      : describeFailure(error, t(outage ?? 'qr_confirm_failed'));
  }

  return { grant, failureText };
}
