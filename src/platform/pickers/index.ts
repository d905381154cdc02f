import { getDocumentAsync } from 'expo-document-picker';
import {
  launchImageLibraryAsync,
  type MediaType,
  requestMediaLibraryPermissionsAsync,
  UIImagePickerPreferredAssetRepresentationMode,
} from 'expo-image-picker';
import { runtimePlatform } from '@/platform/os';

/** What the picker knows of a file; browsers leave the type empty when they don't know it. */
export interface PickerFile {
  uri: string;
  name?: string | null;
  mimeType?: string;
  size?: number;
  /** The file itself, which a browser gives with its address. */
  file?: Blob;
  /** Known only of an item of the photo library. */
  type?: 'image' | 'video';
}

/**
 * Any number of files, copied to where the app may read them; of any kind unless `types` names some,
 * as "image/*". None when cancelled.
 */
export async function pickDocuments(types: string[] = ['*/*']): Promise<PickerFile[]> {
  const { assets } = await getDocumentAsync({
    type: types,
    multiple: true,
    copyToCacheDirectory: true,
  });
  return assets ?? [];
}

/** Asks the person when they have not been asked yet. */
export async function requestPhotoAccess(): Promise<boolean> {
  return (await requestMediaLibraryPermissionsAsync()).granted;
}

/** Several pictures of the photo library. None when cancelled or when access is refused. */
export async function pickImages({ quality }: { quality: number }): Promise<PickerFile[]> {
  return (await requestPhotoAccess()) ? chooseMedia(['images'], quality, true) : [];
}

/** As `pickImages`, with videos too. */
export async function pickMedia({ quality }: { quality: number }): Promise<PickerFile[]> {
  return (await requestPhotoAccess()) ? chooseMedia(['images', 'videos'], quality, true) : [];
}

/** One picture, or none when cancelled. The caller asks for access, and says so when refused. */
export async function pickImage({ quality }: { quality: number }): Promise<PickerFile | undefined> {
  return (await chooseMedia(['images'], quality, false))[0];
}

/**
 * As `pickImage`, with its size in pixels. A phone lets the person choose a square of it; a browser
 * has no such step.
 */
export async function pickImageToCrop() {
  const { assets } = await launchImageLibraryAsync({
    mediaTypes: ['images'],
    allowsEditing: true,
    aspect: [1, 1],
    quality: 1,
  });
  const [picked] = assets ?? [];
  return picked && { uri: picked.uri, width: picked.width, height: picked.height };
}

async function chooseMedia(
  mediaTypes: MediaType[],
  quality: number,
  allowsMultipleSelection: boolean,
): Promise<PickerFile[]> {
  const { assets } = await launchImageLibraryAsync({
    mediaTypes,
    allowsMultipleSelection,
    quality,
    // An iPhone's own pictures are HEIC, which neither browsers nor most agents can read.
    preferredAssetRepresentationMode: UIImagePickerPreferredAssetRepresentationMode.Compatible,
    // Otherwise one video that an iPhone keeps only in its cloud fails the whole pick.
    shouldDownloadFromNetwork: true,
  });
  return (assets ?? []).map(({ uri, fileName, mimeType, fileSize, type }) => {
    const item: PickerFile = {
      uri,
      name: fileName,
      mimeType,
      size: fileSize,
      type: type === 'video' ? 'video' : 'image',
    };
    const isCompressed = runtimePlatform === 'android' && type === 'image' && quality < 1;
    return isCompressed ? asCompressed(item) : item;
  });
}

/** Android makes a JPEG of every picture but a PNG, and still tells the original's name and type. */
function asCompressed(picture: PickerFile): PickerFile {
  if (picture.mimeType === 'image/png' || picture.mimeType === 'image/jpeg') return picture;
  return { ...picture, name: picture.name?.replace(/\.\w+$/, '.jpg'), mimeType: 'image/jpeg' };
}
