import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { tone } from '../../local-service/voice/sound';

declare global {
  interface Window {
    microphoneTracks: MediaStreamTrack[];
  }
}

/** The pitch of the person who hums into the microphone. */
export const MICROPHONE_HZ = 440;

const RATE = 48_000;

function wav(pcm: Buffer): Buffer {
  const head = Buffer.from('RIFF....WAVEfmt ....................data....');
  head.writeUInt32LE(36 + pcm.length, 4);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20); // uncompressed
  head.writeUInt16LE(1, 22); // mono
  head.writeUInt32LE(RATE, 24);
  head.writeUInt32LE(2 * RATE, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.writeUInt32LE(pcm.length, 40);
  return Buffer.concat([head, pcm]);
}

/** Chromium's arguments for a microphone with a tone for 1 s, silence for 2 s, and so on. */
export async function makeMicrophone() {
  const folder = await mkdtemp(join(tmpdir(), 'vantorel-microphone-'));
  const file = join(folder, 'hum.wav');
  await writeFile(file, wav(Buffer.concat([tone(MICROPHONE_HZ, 1000, RATE), tone(0, 2000, RATE)])));
  return {
    args: [
      '--use-fake-device-for-media-stream',
      // Without a window, a browser can't ask for permission, and would always refuse.
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-audio-capture=${file}`,
    ],
    remove: () => rm(folder, { recursive: true, force: true }),
  };
}

/**
 * Records the tracks that the browser's own `getUserMedia` returns, and refuses access if the
 * microphone isn't allowed. Call it before the page loads.
 */
export async function watchMicrophone(page: Page): Promise<void> {
  await page.addInitScript(() => {
    if (window !== top) return;
    window.microphoneTracks = [];
    const { getUserMedia } = MediaDevices.prototype;
    MediaDevices.prototype.getUserMedia = async function (constraints) {
      const { state } = await navigator.permissions.query({ name: 'microphone' });
      if (state !== 'granted') throw new DOMException('Permission denied', 'NotAllowedError');
      const stream = await getUserMedia.call(this, constraints);
      window.microphoneTracks.push(...stream.getAudioTracks());
      return stream;
    };
  });
}

/** "live" or "ended" for each track that the page has received. */
export const microphoneTracks = (page: Page) =>
  page.evaluate(() => window.microphoneTracks.map((track) => track.readyState));
