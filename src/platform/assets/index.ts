import { Asset } from 'expo-asset';

/**
 * Returns the address of a file that contains a picture from the app's bundle. Null if there is no such
 * file.
 */
export async function assetFileUri(resource: number): Promise<string | null> {
  const asset = Asset.fromModule(resource);
  // On Android, the asset can count as downloaded although `localUri` is only the name of a drawable resource.
  // If `downloaded` is false, `downloadAsync` writes a file.
  if (asset.localUri && !asset.localUri.includes('/')) asset.downloaded = false;
  return (await asset.downloadAsync()).localUri;
}
