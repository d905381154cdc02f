import { getDocumentAsync } from 'expo-document-picker';
import {
  launchImageLibraryAsync,
  type MediaType,
  UIImagePickerPreferredAssetRepresentationMode,
} from 'expo-image-picker';
import { lastSegment } from '@/model/text/fileName';
import { editToJpeg } from '@/platform/images';
import { runtimePlatform } from '@/platform/os';
import { pickedPictures } from './pickedCopies';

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

/**
 * Several pictures of the photo library, or none when cancelled. The system's own picker hands over
 * what the person chooses, so no access to the library has to be asked for.
 */
export const pickImages = ({ quality }: { quality: number }): Promise<PickerFile[]> =>
  chooseMedia(['images'], quality, true);

/** As `pickImages`, with videos too. */
export const pickMedia = ({ quality }: { quality: number }): Promise<PickerFile[]> =>
  chooseMedia(['images', 'videos'], quality, true);

/** One picture, or none when cancelled. */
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
  const compressesHere = runtimePlatform === 'android' && quality < 1;
  const { assets } = await launchImageLibraryAsync({
    mediaTypes,
    allowsMultipleSelection,
    quality: compressesHere ? 1 : quality,
    // An iPhone's own pictures are HEIC, which neither browsers nor most agents can read.
    preferredAssetRepresentationMode: UIImagePickerPreferredAssetRepresentationMode.Compatible,
    // Otherwise one video that an iPhone keeps only in its cloud fails the whole pick.
    shouldDownloadFromNetwork: true,
  });
  const picked: PickerFile[] = [];
  for (const { uri, fileName, mimeType, fileSize, type } of assets ?? []) {
    const item: PickerFile = {
      uri,
      name: fileName,
      mimeType,
      size: fileSize,
      type: type === 'video' ? 'video' : 'image',
    };
    // One after the other: a photo takes much memory while it is drawn.
    picked.push(compressesHere && type === 'image' ? await compressed(item, quality) : item);
  }
  return picked;
}

const MOVING_OR_TRANSPARENT = /^image\/(gif|png|webp)$/;

/**
 * Android's picker would make a JPEG of a GIF too, and it would stand still. A photo that the phone
 * cannot draw stays as it is.
 */
async function compressed(photo: PickerFile, quality: number): Promise<PickerFile> {
  const { uri, name, mimeType = '' } = photo;
  if (MOVING_OR_TRANSPARENT.test(mimeType)) return photo;
  const original = lastSegment(uri);
  const copy = `${original}.jpg`;
  try {
    const jpeg = await editToJpeg(uri, [], quality);
    await pickedPictures().write(copy, jpeg);
    await pickedPictures().remove(original);
    return {
      ...photo,
      uri: await pickedPictures().uriOf(copy),
      name: mimeType === 'image/jpeg' ? name : name?.replace(/\.\w+$/, '.jpg'),
      mimeType: 'image/jpeg',
      size: jpeg.length,
    };
  } catch {
    return photo;
  }
}
