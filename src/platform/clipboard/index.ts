import { getDesktopControlBridge } from '@/platform/desktopHost/bridge';

/** Throws an error when the system refuses, so that no screen says "copied" wrongly. */
export async function copyText(text: string): Promise<void> {
  const host = getDesktopControlBridge()?.clipboard;
  if (host) {
    if (await host.writeText(text)) return;
    throw new Error('The clipboard took nothing.');
  }
  if (navigator.clipboard) return navigator.clipboard.writeText(text);
  // Pages without HTTPS have no `navigator.clipboard`. There, the text is copied from an invisible field.
  const field = document.createElement('textarea');
  field.value = text;
  field.style.position = 'fixed';
  field.style.opacity = '0';
  document.body.append(field);
  field.select();
  const copied = document.execCommand('copy');
  field.remove();
  if (!copied) throw new Error('The clipboard is not available.');
}

export async function readText(): Promise<string> {
  return navigator.clipboard.readText();
}
