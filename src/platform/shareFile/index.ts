import { saveToDownloads } from '@/platform/downloads';
import type { OutgoingFile } from '@/platform/files/types';

/** Opens the share sheet with a file. A browser downloads it. */
export async function shareFile(file: OutgoingFile): Promise<void> {
  await saveToDownloads(file);
}
