/** Adds an opacity from 0 to 1 to a colour of the form "#rrggbb". */
export function withOpacity(color: string, opacity: number): string {
  const alpha = Math.round(opacity * 255).toString(16);
  return color + alpha.padStart(2, '0');
}
