import { Asset } from 'expo-asset';

/**
 * Returns the address of a file that contains a picture from the app's bundle. Null if there is no such
 * file.
 */
export async function assetFileUri(resource: number): Promise<string | null> {
  const asset = Asset.fromModule(resource);
  // On Android, `localUri` may only be the name of a drawable resource, although the asset counts as
  // downloaded. The asset is then "downloaded" again, which writes a file.
  if (asset.localUri && !asset.localUri.includes('/')) asset.downloaded = false;
  return (await asset.downloadAsync()).localUri;
}
