import { Asset } from 'expo-asset';

/** The address of a file with a picture of the bundle. Null when no file could be made. */
export async function assetFileUri(resource: number): Promise<string | null> {
  const asset = Asset.fromModule(resource);
  // On Android, `localUri` may only be the name of a drawable resource, although the asset counts as
  // downloaded.
  if (asset.localUri && !asset.localUri.includes('/')) asset.downloaded = false;
  return (await asset.downloadAsync()).localUri;
}
