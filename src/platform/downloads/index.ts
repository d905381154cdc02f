import type { OutgoingFile } from '@/platform/files/types';

/** Copies a file into the device's downloads. "unsupported" means that the file was not copied. */
export async function saveToDownloads({
  uri,
  name,
}: Pick<OutgoingFile, 'uri' | 'name'>): Promise<'saved' | 'unsupported'> {
  Object.assign(document.createElement('a'), { href: uri, download: name }).click();
  return 'saved';
}
