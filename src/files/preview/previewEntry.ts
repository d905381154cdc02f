import { describeFailure } from '@/i18n/describeFailure';
import { errorMessage } from '@/model/failure/errorMessage';
import { isDirectoryReadError } from '@/model/machine/isDirectoryReadError';
import { MachineRefusal } from '@/model/machine/machineAnswer';
import * as read from '@/model/read/fields';
import { PreviewTooLargeError } from '@/sync/previews/readFileChunks';

export interface PreviewCacheEntry {
  /** The text of a text file. */
  content: string | null;
  /** The bytes of any other file, in base64 or as a data URL. */
  data: string | null;
  error: string;
  /** Whether reading the file again would have the same result. */
  isFinal?: boolean;
}

export const NOTHING_READ: PreviewCacheEntry = {
  content: null,
  data: null,
  error: '',
  isFinal: false,
};

/** The result for a file that can't be read. Null if the path is a folder, which is listed instead. */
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
