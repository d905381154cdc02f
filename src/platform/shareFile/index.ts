import { saveToDownloads } from '@/platform/downloads';
import type { OutgoingFile } from '@/platform/files/types';

/** Opens the system's share sheet with a file. A browser downloads the file instead. */
export async function shareFile(file: OutgoingFile): Promise<void> {
  await saveToDownloads(file);
}
