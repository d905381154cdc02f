/** The number without its middle digits. */
export function maskPhone(phone: string | null | undefined): string {
  if (!phone) return '--';
  const number = phone.replace(/\s/g, '');
  if (number.startsWith('+86') && number.length >= 14) {
    return `+86 ${number.slice(3, 6)}****${number.slice(10)}`;
  }
  return number.length >= 8 ? `${number.slice(0, -8)}****${number.slice(-4)}` : number;
}
