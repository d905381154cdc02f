import { surface } from '@/platform/surface';

/** The part of the desktop's bridge that stores the sign-in (see "Three surfaces" in ARCHITECTURE.md). */
export interface DesktopCredentialBridge {
  restore(): Promise<unknown>;
}

/** Null on all surfaces except the desktop. Also null if the desktop's bridge does not have this part. */
export function getDesktopCredentialBridge(): DesktopCredentialBridge | null {
  if (surface !== 'desktop') return null;
  const host = (globalThis as { vantorelDesktop?: { auth?: Partial<DesktopCredentialBridge> } })
    .vantorelDesktop;
  return typeof host?.auth?.restore === 'function' ? (host.auth as DesktopCredentialBridge) : null;
}

async function unavailable(_request: unknown): Promise<never> {
  throw new Error('Desktop credential bridge is unavailable');
}

/**
 * Signing in through the program around the window. No such program supports this yet, so these functions
 * only throw an error. The window itself must not get any tokens.
 */
export const requestDesktopPhoneCode = unavailable;
export const loginWithDesktopPhone = unavailable;
export const createDesktopQrLogin = unavailable;
export const pollDesktopQrLogin = unavailable;
