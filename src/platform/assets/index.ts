import { Asset } from 'expo-asset';

/**
 * Returns the address of a file with a picture of the bundle, for example to share it. Null when no file
 * could be made.
 */
export async function assetFileUri(resource: number): Promise<string | null> {
  const asset = Asset.fromModule(resource);
  // On Android, `localUri` may only be the name of a drawable resource. The asset then counts as
  // downloaded, although there is no file yet.
  if (asset.localUri && !asset.localUri.includes('/')) asset.downloaded = false;
  return (await asset.downloadAsync()).localUri;
}
