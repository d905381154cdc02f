import type { PhonePlatform } from '../../phone';
import { readPicture } from '../images';
import type { Parts } from './reactModules';

/** Reports the size of a picture that isn't shown in a view yet. */
export const imageLoader = (
  platform: PhonePlatform,
  sizeOf: (picture: Buffer) => Promise<{ width: number; height: number }>,
): Parts => ({
  ImageLoader: {
    getConstants: () => ({}),
    async getSize(uri: string) {
      const { width, height } = await sizeOf(await readPicture(uri));
      return platform === 'ios' ? [width, height] : { width, height };
    },
  },
});
