import { isRecord } from '@/model/value/isRecord';
import {
  count,
  flag,
  id,
  needed,
  nonEmptyText,
  number,
  orElse,
  type Reader,
  record,
  text,
  textOrEmpty,
} from './fields';

interface Frames {
  ready: { outputSampleRate: number };
  pong: object;
  status: { state: string };
  audio_start: { responseId: string };
  audio_done: { responseId: string };
  audio_cancel: { responseId?: string };
  input_transcript: Words;
  output_transcript: Words;
  hang_up: { delayMs: number };
  error: { code: string; message: string; recoverable: boolean };
}

interface Words {
  text: string;
  final: boolean;
  responseId?: string;
}

/** The messages that the service sends during a voice call, as far as the app uses them. */
export type CallFrame = { [Type in keyof Frames]: { type: Type } & Frames[Type] }[keyof Frames];

const USUAL_SAMPLE_RATE = 24_000;

const words = record<Words>({
  text: needed(text),
  final: orElse(flag, false),
  responseId: nonEmptyText,
});

const readers: { [Type in keyof Frames]: Reader<Frames[Type]> } = {
  ready: record({ outputSampleRate: orElse(count, USUAL_SAMPLE_RATE) }),
  pong: record({}),
  status: record({ state: id }),
  audio_start: record({ responseId: id }),
  audio_done: record({ responseId: id }),
  audio_cancel: record<Frames['audio_cancel']>({ responseId: text }),
  input_transcript: words,
  output_transcript: words,
  hang_up: record({ delayMs: orElse(number, 0) }),
  error: record({ code: textOrEmpty, message: textOrEmpty, recoverable: orElse(flag, false) }),
};

export function readCallFrame(json: string): CallFrame | undefined {
  try {
    const frame: unknown = JSON.parse(json);
    if (!isRecord(frame) || !Object.hasOwn(readers, `${frame.type}`)) return undefined;
    const read = readers[frame.type as keyof Frames](frame);
    return read && ({ ...read, type: frame.type } as CallFrame);
  } catch {
    return undefined;
  }
}
