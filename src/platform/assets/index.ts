import { Asset } from 'expo-asset';

/** A picture of the bundle as a file that can be handed on; null when none could be made. */
export async function assetFileUri(resource: number): Promise<string | null> {
  const asset = Asset.fromModule(resource);
  // On Android it passes for downloaded while it is only the name of a drawable resource.
  if (asset.localUri && !asset.localUri.includes('/')) asset.downloaded = false;
  return (await asset.downloadAsync()).localUri;
}
