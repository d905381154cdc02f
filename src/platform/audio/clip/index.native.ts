import {
  AudioModule,
  type AudioRecorder,
  RecordingPresets,
  requestRecordingPermissionsAsync,
} from 'expo-audio';
import { File } from 'expo-file-system';
import { openFor } from '@/platform/audio/phoneSession';
import { readFileBytes } from '@/platform/files';
import { os } from '@/platform/os';
import type { Clip, ClipRecorder } from './types';

const { ios, android, web: _, ...preset } = RecordingPresets.HIGH_QUALITY;
/**
 * The recorder needs the options of this platform at the top level, as the library's own hook passes them.
 */
const OPTIONS = { ...preset, ...(os === 'ios' ? ios : android), isMeteringEnabled: true };

/** Releases the recorder and deletes its file. */
function release(recorder: AudioRecorder): void {
  const { uri } = recorder;
  recorder.release();
  try {
    if (uri) new File(uri).delete();
  } catch {
    // The file was never written, so there is nothing to delete.
  }
}

function clipOf(recorder: AudioRecorder, endUse: () => Promise<void>): Clip {
  let isOver = false;

  /** Ends the recording. `use` gets the address of the file before the file is deleted. */
  async function end<Result>(use: (uri: string | null) => Promise<Result>): Promise<Result> {
    if (isOver) throw new Error('The clip has ended');
    isOver = true;
    try {
      await recorder.stop();
      return await use(recorder.uri || recorder.getStatus().url);
    } finally {
      release(recorder);
      await endUse();
    }
  }

  return {
    status: () => (isOver ? { durationMillis: 0 } : recorder.getStatus()),
    finish: () =>
      end((uri) => (uri ? readFileBytes(uri) : Promise.reject(new Error('The clip has no file')))),
    discard: () => void end(async () => {}).catch(() => {}),
  };
}

export const clipRecorder: ClipRecorder = {
  requestPermission: async () => (await requestRecordingPermissionsAsync()).granted,

  record: () =>
    openFor('clip', async (endUse) => {
      const recorder = new AudioModule.AudioRecorder(OPTIONS);
      try {
        await recorder.prepareToRecordAsync();
        recorder.record();
        return clipOf(recorder, endUse);
      } catch (error) {
        release(recorder);
        throw error;
      }
    }),
};
