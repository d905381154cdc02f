import type { MachineCode } from '@/machines/pairing/machineCode';
import { extractMachineInvitation, linksIn } from '@/service/scanPayload';

const SHARE = /^share:([\w-]{43})$/;
const PAIRING_CODE = /^vt(?:-[a-z]{4}){3}$/;

/** Takes less than a phone does: the code that a computer shows, or an invitation to a machine. */
export function parseDesktopMachineConnectionInput(text: string): MachineCode<'invalid'> {
  const line = text.normalize('NFKC').trim();
  const link = linksIn(text).map(extractMachineInvitation).find(Boolean);
  const invitation = link?.token ?? SHARE.exec(line)?.[1];
  if (invitation) return { kind: 'share', token: invitation };
  const token = line.startsWith('pair:') ? line.slice('pair:'.length).trim() : line;
  return PAIRING_CODE.test(token)
    ? { kind: 'pair', token }
    : { kind: 'refused', reason: 'invalid' };
}
