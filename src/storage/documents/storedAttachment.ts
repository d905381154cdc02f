import type { Attachment } from '@/model/message/attachment';

/** A file that was uploaded to the session's machine. Drafts and messages store it without its preview. */
export type StoredAttachment = Required<Omit<Attachment, 'previewData'>>;

const KINDS: readonly unknown[] = ['image', 'file', 'folder'];

/** Null unless the record describes an uploaded file completely. */
export function parseStoredAttachment(value: unknown): StoredAttachment | null {
  const { path, name, mimeType, kind, byteSize, sha256 } = (value ?? {}) as Partial<Attachment>;
  if (typeof path !== 'string' || typeof name !== 'string' || typeof mimeType !== 'string') {
    return null;
  }
  if (!kind || !KINDS.includes(kind)) return null;
  if (byteSize === undefined || !Number.isSafeInteger(byteSize) || byteSize < 0) return null;
  if (typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/i.test(sha256)) return null;
  return { path, name, mimeType, kind, byteSize, sha256: sha256.toLowerCase() };
}

/** The elements that `parse` accepts. Empty if the stored value is no list. */
export const parseList = <Value>(
  value: unknown,
  parse: (element: unknown) => Value | null,
): Value[] => (Array.isArray(value) ? value.map(parse).filter((element) => element !== null) : []);
