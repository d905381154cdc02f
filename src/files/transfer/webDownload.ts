/** The person has called a download off, which is no failure. */
export class WebDownloadCanceledError extends Error {
  override readonly name = 'WebDownloadCanceledError';

  constructor() {
    super('Download canceled');
  }
}

export const isWebDownloadCanceled = (error: unknown): boolean =>
  error instanceof WebDownloadCanceledError ||
  (error as { name?: unknown } | null | undefined)?.name === 'AbortError';

// The phone has none of a browser's ways to download: told so, a caller goes on to `saveToDevice`.
export const prepareWebDownload = (_name: string): null => null;
export const triggerWebDownload = (_name: string, _bytes: Uint8Array): boolean => false;
export const triggerWebDownloadBlob = (_name: string, _blob: Blob): boolean => false;
