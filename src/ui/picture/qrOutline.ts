import { create } from 'qrcode';

export interface QrOutline {
  /** The number of modules along one edge, including the margin. */
  side: number;
  /** The dark modules as one SVG path. A module is one unit wide. */
  path: string;
}

/**
 * Draws neighbouring dark modules of a row as one rectangle, because thin lines would be visible between
 * single squares.
 */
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

/**
 * The QR code of an invitation that a person shares. It has the margin of four modules that the standard
 * demands. Null if the text is blank or too long.
 */
export function shareInviteQrOutline(text: string): QrOutline | null {
  try {
    return text.trim() ? qrOutline(text, 4) : null;
  } catch {
    return null;
  }
}
