import { surface } from '@/platform/surface';

/** The facet of the desktop host that keeps the sign-in. */
export interface DesktopCredentialBridge {
  restore(): Promise<unknown>;
}

/** Null on every surface but the desktop, and there too while the host offers no such facet. */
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
 * No desktop host supports signing in yet. These functions fail, so that no tokens are left in the
 * window.
 */
export const requestDesktopPhoneCode = unavailable;
export const loginWithDesktopPhone = unavailable;
export const createDesktopQrLogin = unavailable;
export const pollDesktopQrLogin = unavailable;
