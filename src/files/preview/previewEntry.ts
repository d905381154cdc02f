import { describeFailure } from '@/i18n/describeFailure';
import { errorMessage } from '@/model/failure/errorMessage';
import { isDirectoryReadError } from '@/model/machine/isDirectoryReadError';
import { MachineRefusal } from '@/model/machine/machineAnswer';
import * as read from '@/model/read/fields';
import { PreviewTooLargeError } from '@/sync/previews/readFileChunks';

/** What reading a file has given. */
export interface PreviewCacheEntry {
  /** A file of text. */
  content: string | null;
  /** The bytes of what is drawn from them, in base64 or as a data address. */
  data: string | null;
  error: string;
  /** Reading the file again would end the same way. */
  isFinal?: boolean;
}

export const NOTHING_READ: PreviewCacheEntry = {
  content: null,
  data: null,
  error: '',
  isFinal: false,
};

/** Why a file is not shown. Null for a path that turns out to be a folder, which is listed instead. */
export function failedRead(error: unknown, whenSilent: string): PreviewCacheEntry | null {
  if (isDirectoryReadError(errorMessage(error))) return null;
  const size = error instanceof MachineRefusal && read.count(error.payload.size);
  const failure = size ? new PreviewTooLargeError(size) : error;
  return {
    ...NOTHING_READ,
    error: describeFailure(failure, whenSilent),
    isFinal: failure instanceof PreviewTooLargeError,
  };
}
