import { beforeEach, expect, test, vi } from 'vitest';

const KEY = 'vantorel:chatReasoningEfforts';
const DAY = 24 * 60 * 60 * 1000;
const NOW = 1000 * DAY;

const preference = (modelId: string, savedAt?: number, effort = 'high') => ({
  agentType: 'codex',
  modelId,
  effort,
  savedAt,
});

async function start(stored: unknown[] = []) {
  vi.resetModules();
  const { setItem } = await import('@/platform/keyValue');
  await setItem(KEY, JSON.stringify({ ...stored }));
  const storage = await import('@/storage/documents/reasoningEfforts');
  await storage.hydrateReasoningEffortStorage();
  return storage;
}

beforeEach(() => void vi.useFakeTimers({ now: NOW }));

test('a choice is forgotten after ninety days, and only the newest for each model counts', async () => {
  const { getReasoningEffortPreference: get } = await start([
    preference('edge', NOW - 90 * DAY),
    preference('old', NOW - 90 * DAY - 1),
    preference('twice', NOW - 2, 'low'),
    preference('twice', NOW - 1, 'max'),
    preference('undated'),
    preference(' '),
  ]);
  expect(['edge', 'old', 'twice', 'undated', ' '].map((model) => get('codex', model))).toEqual([
    'high',
    null,
    'max',
    'high',
    null,
  ]);
});

test('the 241st choice replaces the oldest', async () => {
  const stored = Array.from({ length: 240 }, (_, index) => preference(`m${index}`, NOW - index));
  const storage = await start(stored);
  storage.saveReasoningEffortPreference('codex', ' new ', ' low ');
  expect(storage.getReasoningEffortPreference('codex', 'new')).toBe('low');
  expect(storage.getReasoningEffortPreference('codex', 'm238')).toBe('high');
  expect(storage.getReasoningEffortPreference('codex', 'm239')).toBeNull();
});

test('a choice counts only for its own agent and model, even if other ids join to the same key', async () => {
  const storage = await start();
  storage.saveReasoningEffortPreference('custom:a', 'b', 'low');
  storage.saveReasoningEffortPreference('custom', 'a:b', 'high');
  expect(storage.getReasoningEffortPreference('custom', 'a:b')).toBe('high');
  expect(storage.getReasoningEffortPreference('custom:a', 'b')).toBeNull();
});
