import { Platform } from 'react-native';
import type { OutgoingFile } from '@/platform/files/types';

/**
 * Android 10. On older versions nothing is saved, because the library would replace a file of the same name
 * without asking.
 */
const FIRST_WITH_DOWNLOADS = 29;

export async function saveToDownloads({
  uri,
  name,
}: Pick<OutgoingFile, 'uri' | 'name'>): Promise<'saved' | 'unsupported'> {
  if (Platform.OS !== 'android' || Platform.Version < FIRST_WITH_DOWNLOADS) return 'unsupported';
  const library: typeof import('react-native-blob-util') = require('react-native-blob-util');
  await library.default.MediaCollection.copyToMediaStore(
    // With an exact type, Android could add a second ending to the name ("login.ts.txt"). With this general
    // type, Android takes the type from the name.
    { name, parentFolder: '', mimeType: 'application/octet-stream' },
    'Download',
    decodeURIComponent(uri.replace(/^file:\/\//, '')),
  );
  return 'saved';
}
