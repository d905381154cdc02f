import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { test, vi } from 'vitest';
import { scriptedCall } from '@/voice/call/testing/scriptedCall';
import { createVoiceChiefCall } from '@/voice/call/voiceChiefCall';
import { at, phoneApp } from '../e2e/support/app';
import { played, watchLoudspeaker } from '../e2e/support/loudspeaker';
import { answer } from '../e2e/support/shell';
import { CHIEF_VOICE } from '../local-service/voice/voiceChief';
import { report } from './report';

const openApp = phoneApp();

test('the first answer in a call', async () => {
  const { page } = await openApp({
    signedIn: true,
    language: 'en',
    microphone: true,
    arrange: (_, page) => watchLoudspeaker(page),
  });
  await at(page, 'root-tab-projects').click();
  await at(page, 'call-start').click();
  await answer(page, 'Allow and start');
  await page.waitForFunction(() => window.loudspeaker.completedAt);
  const { sound, sampleRate, firstChunkAt = 0, firstSoundAt = Infinity } = await played(page);
  const delay = firstSoundAt - firstChunkAt;
  const gaps = Math.abs((1000 * sound.length) / sampleRate - CHIEF_VOICE.ms);
  report('An answer in a call', [
    {
      what: 'From its first chunk to sound',
      result: `${delay.toFixed(0)} ms`,
      aim: 'under 100 ms',
      reached: delay < 100,
    },
    {
      what: 'Gaps and overlaps between its 25 chunks',
      result: `${gaps.toFixed(1)} ms`,
      aim: 'none',
      reached: gaps < 0.1,
    },
  ]);
});

test('a call of half an hour', async () => {
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc');
  function megabytes() {
    // The memory of unused buffers is freed only by the second collection.
    collect();
    collect();
    const { heapUsed, arrayBuffers } = process.memoryUsage();
    return (heapUsed + arrayBuffers) / 2 ** 20;
  }

  vi.useFakeTimers();
  const world = scriptedCall();
  const call = createVoiceChiefCall(world.ports, () => true);
  call.connect({}, 'token');
  await world.answer();
  const socket = world.wire.latest;
  const before = megabytes();
  for (let turn = 0; turn < 180; turn++) {
    const responseId = `r${turn}`;
    socket.says({ type: 'input_transcript', text: `Question ${turn}`, final: true });
    socket.says({ type: 'audio_start', responseId });
    for (let frame = 0; frame < 250; frame++) {
      socket.saysBinary(new Uint8Array(1920));
      socket.says({ type: 'output_transcript', text: '字', responseId });
      world.audio.hears();
      vi.advanceTimersByTime(40);
    }
    socket.says({ type: 'audio_done', responseId });
    vi.advanceTimersByTime(100);
    socket.sentBinary.length = 0;
  }
  const grown = megabytes() - before;
  const captions = call.getState().transcripts.length;
  await call.end();
  vi.useRealTimers();
  report('A call of 30 minutes', [
    {
      what: 'Memory held after 82 MB of sound were played',
      result: `${grown.toFixed(1)} MB`,
      aim: 'under 2 MB',
      reached: grown < 2,
    },
    { what: 'Captions held', result: `${captions}`, aim: 'at most 80', reached: captions <= 80 },
  ]);
});
