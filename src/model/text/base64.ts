export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at);
  return bytes;
}

/**
 * Returns undefined if the text is not valid base64: white space, missing padding and other characters are
 * not accepted.
 */
export function strictBase64ToBytes(text: unknown): Uint8Array<ArrayBuffer> | undefined {
  const isStrict =
    typeof text === 'string' && text.length % 4 === 0 && /^[a-z\d+/]*={0,2}$/i.test(text);
  return isStrict ? base64ToBytes(text) : undefined;
}

export function bytesToBase64(bytes: Uint8Array): string {
  // In slices, because a call can have only a limited number of arguments.
  const SLICE = 8192;
  let binary = '';
  for (let at = 0; at < bytes.length; at += SLICE) {
    binary += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  }
  return btoa(binary);
}

/**
 * Joins base64 texts into one. If all of them except the last one encode a multiple of three bytes, the
 * texts can simply be joined. Otherwise the bytes are joined and encoded again.
 */
export function joinBase64(parts: readonly string[]): string {
  const fits = (part: string) => part.length % 4 === 0 && !part.endsWith('=');
  if (parts.slice(0, -1).every(fits)) return parts.join('');
  return btoa(parts.map((part) => atob(part)).join(''));
}
