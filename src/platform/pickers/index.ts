import { getDocumentAsync } from 'expo-document-picker';
import { launchImageLibraryAsync, requestMediaLibraryPermissionsAsync } from 'expo-image-picker';

/** What the picker knows of a file; browsers leave the type empty when they don't know it. */
export interface PickerFile {
  uri: string;
  name?: string | null;
  mimeType?: string;
  size?: number;
}

/** Any kind and number of files, copied to where the app may read them. None when cancelled. */
export async function pickDocuments(): Promise<PickerFile[]> {
  const { assets } = await getDocumentAsync({
    type: '*/*',
    multiple: true,
    copyToCacheDirectory: true,
  });
  return assets ?? [];
}

/** Several pictures of the photo library. None when cancelled or when access is refused. */
export async function pickImages({ quality }: { quality: number }): Promise<PickerFile[]> {
  const { granted } = await requestMediaLibraryPermissionsAsync();
  if (!granted) return [];
  const { assets } = await launchImageLibraryAsync({
    mediaTypes: ['images'],
    allowsMultipleSelection: true,
    quality,
  });
  return (assets ?? []).map(({ uri, fileName, mimeType, fileSize }) => ({
    uri,
    name: fileName,
    mimeType,
    size: fileSize,
  }));
}
