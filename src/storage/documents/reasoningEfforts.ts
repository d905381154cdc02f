import { persistentMap } from '@/storage/documents/persistentMap';

/** The reasoning effort that the user last chose for a model of an agent. */
interface ReasoningEffortPreference {
  agentType: string;
  modelId: string;
  effort: string;
  /** Epoch milliseconds. */
  savedAt: number;
}

type Preferences = Readonly<Record<string, ReasoningEffortPreference>>;

const MAX_AGE_MS = 90 * 24 * 60 * 60 * 1000;
const MAX_ENTRIES = 240;

const keyOf = (agentType: string, modelId: string) => `${agentType}:${modelId}`;

function parsePreference(value: unknown): ReasoningEffortPreference | null {
  const { agentType, modelId, effort, savedAt } = (value ??
    {}) as Partial<ReasoningEffortPreference>;
  if (typeof agentType !== 'string') return null;
  if (typeof modelId !== 'string' || !modelId.trim()) return null;
  if (typeof effort !== 'string' || !effort.trim()) return null;
  const known = typeof savedAt === 'number' && Number.isFinite(savedAt);
  return { agentType, modelId, effort, savedAt: known ? savedAt : Date.now() };
}

/** Sorted from newest to oldest, with only the newest choice for each model. */
function prune(preferences: readonly ReasoningEffortPreference[]): Preferences {
  const oldest = Date.now() - MAX_AGE_MS;
  const kept = new Map<string, ReasoningEffortPreference>();
  for (const preference of [...preferences].sort((a, b) => b.savedAt - a.savedAt)) {
    const key = keyOf(preference.agentType, preference.modelId);
    if (preference.savedAt >= oldest && !kept.has(key)) kept.set(key, preference);
  }
  return Object.fromEntries([...kept].slice(0, MAX_ENTRIES));
}

const preferences = persistentMap<Preferences>({
  key: 'vantorel:chatReasoningEfforts',
  parse: (stored) =>
    prune(
      Object.values(stored)
        .map(parsePreference)
        .filter((preference) => preference !== null),
    ),
});

export const hydrateReasoningEffortStorage = preferences.hydrate;
export const subscribeReasoningEfforts = preferences.subscribe;
export const clearAllReasoningEffortPreferences = preferences.clear;

export function getReasoningEffortPreference(agentType: string, modelId: string): string | null {
  // Agent types and model ids may contain a colon, so different pairs can have the same key.
  const found = preferences.get()[keyOf(agentType, modelId)];
  return found?.agentType === agentType && found.modelId === modelId ? found.effort : null;
}

export function saveReasoningEffortPreference(
  agentType: string,
  modelId: string,
  effort: string,
): void {
  const saved = {
    agentType,
    modelId: modelId.trim(),
    effort: effort.trim(),
    savedAt: Date.now(),
  };
  if (!saved.modelId || !saved.effort) return;
  preferences.update(({ [keyOf(agentType, saved.modelId)]: _, ...others }) =>
    prune([saved, ...Object.values(others)]),
  );
}
