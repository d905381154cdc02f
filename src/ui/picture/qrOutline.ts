import { create } from 'qrcode';

export interface QrOutline {
  /** Modules along one edge, the quiet margin included. */
  side: number;
  /** The dark modules as one SVG path, a module to the unit. */
  path: string;
}

/** One path of whole runs: single squares would show hairlines between them. */
export function qrOutline(text: string, margin: number): QrOutline {
  const { modules } = create(text, { errorCorrectionLevel: 'M' });
  let path = '';
  for (let row = 0; row < modules.size; row++) {
    const line = modules.data.slice(row * modules.size, (row + 1) * modules.size).join('');
    for (const { 0: run, index: column } of line.matchAll(/1+/g)) {
      path += `M${column + margin} ${row + margin}h${run.length}v1h-${run.length}z`;
    }
  }
  return { side: modules.size + 2 * margin, path };
}

/** With the full quiet zone, for a code that is passed on. Null for a blank or overlong text. */
export function shareInviteQrOutline(text: string): QrOutline | null {
  try {
    return text.trim() ? qrOutline(text, 4) : null;
  } catch {
    return null;
  }
}
