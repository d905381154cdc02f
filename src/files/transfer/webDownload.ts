/** The person has cancelled a download. That is no failure. */
export class WebDownloadCanceledError extends Error {
  override readonly name = 'WebDownloadCanceledError';

  constructor() {
    super('Download canceled');
  }
}

export const isWebDownloadCanceled = (error: unknown): boolean =>
  error instanceof WebDownloadCanceledError ||
  (error as { name?: unknown } | null | undefined)?.name === 'AbortError';

// The phone has no browser downloads. These results tell a caller to use `saveToDevice` instead.
export const prepareWebDownload = (_name: string): null => null;
export const triggerWebDownload = (_name: string, _bytes: Uint8Array): boolean => false;
export const triggerWebDownloadBlob = (_name: string, _blob: Blob): boolean => false;
