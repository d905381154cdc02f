import type { OutgoingFile } from '@/platform/files/types';

/** Copies a file into the device's downloads. Any answer but "saved" means that it is not there. */
export async function saveToDownloads({
  uri,
  name,
}: Pick<OutgoingFile, 'uri' | 'name'>): Promise<'saved' | 'unsupported'> {
  Object.assign(document.createElement('a'), { href: uri, download: name }).click();
  return 'saved';
}
