import { useEffect, useRef } from 'react';
import type { Pixels } from '@/platform/images/types';
import type { Camera, CameraAccess, ViewfinderProps } from './types';

const DECODE_EVERY_MS = 150;
/**
 * Larger frames and pictures are shrunk until their longest edge has this many pixels, because the decoder
 * blocks the page while it runs.
 */
const LARGEST_FRAME = 720;
const LARGEST_PICTURE = 1600;

/** Loaded when it is needed, because few people scan codes in a browser. */
const loadReader = () => import('./findQrCodes');

const openStream = async (): Promise<MediaStream> =>
  navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });

function close(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Opens the camera for a moment, because a browser asks for permission only then. */
async function requestAccess(): Promise<CameraAccess> {
  try {
    close(await openStream());
    return 'granted';
  } catch (error) {
    return error instanceof Error && error.name === 'NotAllowedError' ? 'denied' : 'unavailable';
  }
}

async function readAccess(): Promise<CameraAccess> {
  try {
    const { state } = await navigator.permissions.query({ name: 'camera' });
    return state === 'granted' ? 'granted' : 'denied';
  } catch {
    return 'denied';
  }
}

function Viewfinder(props: ViewfinderProps) {
  const video = useRef<HTMLVideoElement>(null);
  const latest = useRef(props);
  latest.current = props;

  useEffect(() => {
    const element = video.current;
    if (!element) return;
    const stream = openStream();
    const showing = stream.then((opened) => {
      element.srcObject = opened;
    });
    let reader: Awaited<ReturnType<typeof loadReader>> | undefined;
    Promise.all([loadReader(), showing]).then(
      ([loaded]) => {
        reader = loaded;
      },
      () => latest.current.onFailure(),
    );

    const canvas = document.createElement('canvas');
    const decoding = setInterval(() => {
      const { onCode } = latest.current;
      if (!onCode || !reader || element.readyState < element.HAVE_CURRENT_DATA) return;
      const size = { width: element.videoWidth, height: element.videoHeight };
      const text = reader.readQrCode(pixelsOf(element, size, LARGEST_FRAME, canvas));
      if (text) onCode(text);
    }, DECODE_EVERY_MS);

    return () => {
      clearInterval(decoding);
      stream.then(close, () => {});
    };
  }, []);

  return <video ref={video} aria-hidden tabIndex={-1} autoPlay muted playsInline style={filling} />;
}

const filling = {
  position: 'absolute',
  width: '100%',
  height: '100%',
  objectFit: 'cover',
} as const;

async function readQrCodes(uri: string): Promise<string[]> {
  const image = new Image();
  image.src = uri;
  const [{ findQrCodes }] = await Promise.all([loadReader(), image.decode()]);
  return findQrCodes(pixelsOf(image, image, LARGEST_PICTURE, document.createElement('canvas')));
}

function pixelsOf(
  source: CanvasImageSource,
  size: { width: number; height: number },
  largest: number,
  canvas: HTMLCanvasElement,
): Pixels {
  const scale = Math.min(1, largest / Math.max(size.width, size.height));
  canvas.width = Math.ceil(size.width * scale);
  canvas.height = Math.ceil(size.height * scale);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This browser cannot read pictures');
  // Puts the picture on white, because transparent parts would be read as black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return context.getImageData(0, 0, canvas.width, canvas.height);
}

export const camera: Camera | null = { requestAccess, readAccess, Viewfinder, readQrCodes };
