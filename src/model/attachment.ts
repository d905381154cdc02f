export type AttachmentKind = 'image' | 'file' | 'folder';

/** A file on the session's machine that a message refers to. */
export interface Attachment {
  /** As the machine names it. */
  path: string;
  name: string;
  /** "inode/directory" for folders. */
  mimeType: string;
  kind: AttachmentKind;
  /** Known for uploaded files. */
  byteSize?: number;
  /** Lower-case hexadecimal digest, known for uploaded files. */
  sha256?: string;
  /** An on-device preview: a URI or bare base64. Never sent to a machine, never kept in a cache. */
  previewData?: string;
}
