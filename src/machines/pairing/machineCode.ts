import { apiPath } from '@/service/http/apiRequests';
import {
  extractMachineInvitation,
  linksIn,
  parseScanPayload,
  type ScanPayload,
} from '@/service/scanPayload';

/** An invitation to a room or a machine. It opens a screen of its own. */
export type InvitationLink = Extract<ScanPayload, { kind: 'room' | 'share' }>;

/** The errors for a wrong, used or expired code. The service gives the same answer in all three cases. */
export const REFUSED_CODE = {
  typed: 'machine_code_failed',
  scanned: 'pair_failed',
  typedOnDesktop: 'desktop_add_machine_pair_unavailable',
} as const;

export type CodeRefusal =
  typeof REFUSED_CODE.typed | 'setup_authorization_code' | 'setup_invite_invalid';

/** The meaning of a typed or pasted line. */
export type MachineCode<Refusal = CodeRefusal> =
  InvitationLink | { kind: 'pair'; token: string } | { kind: 'refused'; reason: Refusal };

/** The code that a computer shows. Capital letters are not accepted. */
const PAIRING_CODE = /^vt(?:-[a-z]{4}){3}$/;
/** A computer that signs in shows this token in place of a pairing code. */
export const SIGN_IN_TOKEN = /^auth-[\w-]+$/;
const MACHINE_INVITATION = /^share:([\w-]{43})$/;

const isInvitation = (payload: ScanPayload | null): payload is InvitationLink =>
  payload?.kind === 'room' || payload?.kind === 'share';

/**
 * Reads a code that was entered on the phone. Chinese keyboards may enter letters and hyphens at full width,
 * so these are converted first.
 */
export function readMachineCode(text: string): MachineCode {
  const payload = parseScanPayload(text.normalize('NFKC'));
  const link = [payload, ...linksIn(text).map(parseScanPayload)].find(isInvitation);
  if (link) return link;
  // For example the QR code of a sign-in, which works only in the scanner.
  if (payload && payload.kind !== 'pair') {
    return { kind: 'refused', reason: 'setup_authorization_code' };
  }
  const isCode = payload && [PAIRING_CODE, SIGN_IN_TOKEN].some((form) => form.test(payload.token));
  return isCode
    ? { kind: 'pair', token: payload.token }
    : { kind: 'refused', reason: REFUSED_CODE.typed };
}

/** The desktop accepts less: the code that a computer shows, or an invitation to a machine. */
export function parseDesktopMachineConnectionInput(text: string): MachineCode<'invalid'> {
  const line = text.normalize('NFKC').trim();
  const link = linksIn(text).map(extractMachineInvitation).find(Boolean);
  const invitation = link?.token ?? MACHINE_INVITATION.exec(line)?.[1];
  if (invitation) return { kind: 'share', token: invitation };
  const token = line.startsWith('pair:') ? line.slice('pair:'.length).trim() : line;
  return PAIRING_CODE.test(token)
    ? { kind: 'pair', token }
    : { kind: 'refused', reason: 'invalid' };
}

/** Reads the field for invitations, which refuses even a valid pairing code. */
export function readInvitationCode(text: string): MachineCode {
  const code = readMachineCode(text);
  const isOther =
    code.kind === 'pair' || (code.kind === 'refused' && code.reason === REFUSED_CODE.typed);
  return isOther ? { kind: 'refused', reason: 'setup_invite_invalid' } : code;
}

export const invitationHref = (link: InvitationLink) =>
  link.kind === 'room'
    ? { pathname: '/(main)/room-join', params: { roomId: link.roomId, invite: link.inviteToken } }
    : apiPath`/machine-invites/${link.token}`;
