import * as read from '@/model/read/fields';
import { useAuthStore } from '@/service/sign-in/authStore';
import { persistentMap } from '@/storage/documents/persistentMap';
import type { SessionMode } from './launchPayload';

/** The last choice on one machine. It is stored on the device and stays there after a sign-out. */
export interface LastLaunch {
  agentType?: string;
  /** As entered: may be "~" or begin with "~/". */
  workDir?: string;
  /** The id of the account that has chosen the directory. Other accounts on this device don't see it. */
  workDirOf?: string;
  /** Null: no particular model. */
  modelId?: string | null;
  sessionMode?: SessionMode;
  /** The model last chosen for each agent type. */
  modelPreferences?: Record<string, string | null>;
  managerDefaultWorkerAgentType?: string | null;
  managerDefaultWorkerModelId?: string | null;
}

/** Model ids by agent type, the most recent first. */
export type RecentLaunchModels = Record<string, readonly string[]>;

const MAX_RECENT_MODELS = 3;

const textOrNull = read.nullable(read.text);

const readLastLaunch = read.record<LastLaunch>({
  agentType: read.text,
  workDir: read.text,
  workDirOf: read.text,
  modelId: textOrNull,
  sessionMode: read.oneOf('standard', 'manager'),
  modelPreferences: read.mapOf(textOrNull),
  managerDefaultWorkerAgentType: textOrNull,
  managerDefaultWorkerModelId: textOrNull,
});

const lastLaunches = persistentMap({
  key: 'vantorel:lastLaunch',
  parse: read.mapOf(readLastLaunch),
});

const recentModels = persistentMap<RecentLaunchModels>({
  key: 'vantorel:recentLaunchModels',
  parse: read.mapOf((ids) => read.listOrEmpty(read.text)(ids).slice(0, MAX_RECENT_MODELS)),
});

export async function hydrateLaunchStorage(): Promise<void> {
  await Promise.all([lastLaunches.hydrate(), recentModels.hydrate()]);
}

export const subscribeLastLaunch = lastLaunches.subscribe;

export const getLastLaunch = (machineId: string): LastLaunch | null =>
  lastLaunches.get()[machineId] ?? null;

const signedInId = () => useAuthStore.getState().user?.id;

/** The folder that is suggested for the next project or session. */
export function getLastWorkDir(machineId: string): string {
  const { workDir, workDirOf } = getLastLaunch(machineId) ?? {};
  return (workDirOf === signedInId() && workDir) || '~';
}

/** Changes only the fields that `update` contains. A field that `update` sets to undefined is removed. */
export function saveLastLaunch(machineId: string, update: LastLaunch): void {
  const { agentType, modelId } = update;
  const change = 'workDir' in update ? { ...update, workDirOf: signedInId() } : update;
  lastLaunches.update((all) => {
    const held = all[machineId];
    const modelPreferences = {
      ...held?.modelPreferences,
      ...update.modelPreferences,
      ...(agentType && modelId !== undefined && { [agentType]: modelId }),
    };
    return { ...all, [machineId]: { ...held, ...change, modelPreferences } };
  });
}

export const getLastPreferredModel = (machineId: string, agentType: string): string | null =>
  getLastLaunch(machineId)?.modelPreferences?.[agentType] ?? null;

export function getRecentLaunchModels(agentType: string, allowedIds?: readonly string[]): string[] {
  const ids = recentModels.get()[agentType] ?? [];
  return ids.filter((id) => !allowedIds || allowedIds.includes(id));
}

/**
 * Remembers a model as recently used. The default model never counts as recent, because a selector shows it
 * separately.
 */
export function recordRecentLaunchModel(
  agentType: string,
  modelId: string,
  defaultModelId: string | undefined,
): string[] {
  recentModels.update((all) => {
    const others = (all[agentType] ?? []).filter((id) => id !== modelId);
    const ids = modelId === defaultModelId ? others : [modelId, ...others];
    return { ...all, [agentType]: ids.slice(0, MAX_RECENT_MODELS) };
  });
  return getRecentLaunchModels(agentType);
}
