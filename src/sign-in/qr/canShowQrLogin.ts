/** A QR code is for a second device's camera: a phone, and a window of its size, offer none. */
export const canShowQrLogin = (platform: string, width: number, compact: boolean): boolean =>
  platform === 'web' && (compact || width >= 768);
