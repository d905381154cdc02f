import * as Crypto from 'expo-crypto';
import { toHex } from './hex';

export const randomBytes = (count: number): Uint8Array => Crypto.getRandomBytes(count);
export const randomUUID = (): string => Crypto.randomUUID();

export async function sha256Hex(data: Uint8Array<ArrayBuffer> | string): Promise<string> {
  const bytes = typeof data === 'string' ? new TextEncoder().encode(data) : data;
  return toHex(new Uint8Array(await Crypto.digest(Crypto.CryptoDigestAlgorithm.SHA256, bytes)));
}
