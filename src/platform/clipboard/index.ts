import { getDesktopControlBridge } from '@/platform/desktopHost/bridge';

/** Fails when the system refuses, so that a screen never says "copied" for nothing. */
export async function copyText(text: string): Promise<void> {
  // A native shell brings a clipboard of its own.
  const host = getDesktopControlBridge()?.clipboard;
  if (host) {
    if (await host.writeText(text)) return;
    throw new Error('The clipboard took nothing.');
  }
  if (navigator.clipboard) return navigator.clipboard.writeText(text);
  // Pages that are not served securely have only the old way.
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
