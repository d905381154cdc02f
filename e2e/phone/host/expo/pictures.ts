import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import type { PhonePlatform } from '../../phone';
import type { Disk } from '../disk';
import { readPicture } from '../images';
import { type Foreign, fromApp, Opaque } from '../realm';
import type { Parts } from './expoModules';
import { uriOf } from './fileSystem';

interface Step {
  resize?: { width?: number; height?: number };
  crop?: { originX: number; originY: number; width: number; height: number };
}
interface Drawn {
  width: number;
  height: number;
  /** The picture as base64. */
  data: string;
}

type Drawing = [data: string, steps: Step[], type: string, quality: number, background: string];

/** Crops and resizes a picture, and encodes the result. This function runs in the browser's page. */
async function draw([data, steps, type, quality, background]: Drawing): Promise<Drawn> {
  const bytes = Uint8Array.from(atob(data), (character) => character.charCodeAt(0));
  let picture: ImageBitmap | OffscreenCanvas = await createImageBitmap(new Blob([bytes]));
  // The empty last step draws the picture even if there are no other steps.
  for (const { crop, resize } of [...steps, {} as Step]) {
    const from = crop ?? { originX: 0, originY: 0, width: picture.width, height: picture.height };
    const ratio = from.width / from.height;
    const width = resize?.width ?? (resize?.height ? resize.height * ratio : from.width);
    const height = resize?.height ?? width / ratio;
    const canvas: OffscreenCanvas = new OffscreenCanvas(Math.round(width), Math.round(height));
    const context = canvas.getContext('2d');
    if (context) context.fillStyle = background;
    context?.fillRect(0, 0, canvas.width, canvas.height);
    context?.drawImage(
      picture,
      ...([from.originX, from.originY, from.width, from.height] as const),
      ...([0, 0, canvas.width, canvas.height] as const),
    );
    picture = canvas;
  }
  const blob = await (picture as OffscreenCanvas).convertToBlob({ type, quality });
  const drawn = new Uint8Array(await blob.arrayBuffer());
  let text = '';
  for (const byte of drawn) text += String.fromCharCode(byte);
  return { width: picture.width, height: picture.height, data: btoa(text) };
}

/** This function too runs in the browser's page. */
async function measure(data: string) {
  const { width, height } = await createImageBitmap(await (await fetch(data)).blob());
  return { width, height };
}

/** The system's picture editor, made with a browser. */
export function createPictures(platform: PhonePlatform, browser: Browser, disk: Disk) {
  /** JPEG has no transparency. An iPhone makes transparent parts white, and Android makes them black. */
  const jpegBackground = platform === 'ios' ? 'white' : 'black';
  let opened: Promise<Page> | undefined;
  function page() {
    opened ??= browser.newPage();
    return opened;
  }
  async function edit(data: string, steps: Step[] = [], type = 'image/png', quality = 1) {
    const background = type === 'image/jpeg' ? jpegBackground : 'transparent';
    return (await page()).evaluate(draw, [data, steps, type, quality, background] as Drawing);
  }
  const sizeOf = async (picture: Buffer) =>
    (await page()).evaluate(measure, `data:;base64,${picture.toString('base64')}`);

  class Image extends Opaque {
    constructor(readonly drawn: Drawn) {
      super();
    }
    get width() {
      return this.drawn.width;
    }
    get height() {
      return this.drawn.height;
    }
    async saveAsync(options?: Foreign) {
      const { format = 'jpeg', compress = 1 } = options ?? {};
      const { width, height, data } = await edit(this.drawn.data, [], `image/${format}`, compress);
      const folder = join(disk.cache, 'ImageManipulator');
      mkdirSync(folder, { recursive: true });
      const file = join(folder, `${randomUUID()}.${format === 'jpeg' ? 'jpg' : format}`);
      writeFileSync(file, Buffer.from(data, 'base64'));
      return { uri: uriOf(file), width, height };
    }
  }

  class Context extends Opaque {
    readonly #steps: Step[] = [];
    constructor(readonly source: string | Image) {
      super();
    }
    resize(size: Foreign) {
      this.#steps.push({ resize: fromApp(size) });
      return this;
    }
    crop(crop: Foreign) {
      this.#steps.push({ crop: fromApp(crop) });
      return this;
    }
    async renderAsync() {
      const data =
        this.source instanceof Image
          ? this.source.drawn.data
          : readFileSync(fileURLToPath(this.source), 'base64');
      return new Image(await edit(data, this.#steps));
    }
  }

  const parts: Parts = {
    Context,
    Image,
    manipulate: (source: string | Image) => new Context(source),
  };
  /** `modules/zoomed-picture` */
  const zoomedPicture: Parts = {
    async draw(uri: string, width: number, height: number, scale: number, x: number, y: number) {
      const picture = await readPicture(uri);
      const pictureSize = await sizeOf(picture);
      const zoom = scale * Math.min(width / pictureSize.width, height / pictureSize.height);
      const crop = {
        originX: pictureSize.width / 2 - (width / 2 + x) / zoom,
        originY: pictureSize.height / 2 - (height / 2 + y) / zoom,
        width: width / zoom,
        height: height / zoom,
      };
      const steps = [{ crop, resize: { width } }];
      const { data } = await edit(picture.toString('base64'), steps, 'image/jpeg');
      return { uri: `data:image/jpeg;base64,${data}`, pictureSize };
    },
  };
  return {
    parts,
    zoomedPicture,
    sizeOf,
    async asJpeg(picture: Buffer, quality: number): Promise<Buffer> {
      const { data } = await edit(picture.toString('base64'), [], 'image/jpeg', quality);
      return Buffer.from(data, 'base64');
    },
    end: async () => (await opened)?.close().catch(() => {}),
  };
}
