import { createStore, useStore } from 'zustand';

/** The machines that are looking for their agents because the app has asked for this. It may take two minutes. */
const detecting = createStore<{ machineIds: readonly string[] }>(() => ({ machineIds: [] }));

/** Every screen about the machine shows that it is looking for its agents, until `detection` settles. */
export async function whileDetectingAgents<Result>(
  machineId: string,
  detection: Promise<Result>,
): Promise<Result> {
  detecting.setState(({ machineIds }) => ({ machineIds: [...machineIds, machineId] }));
  try {
    return await detection;
  } finally {
    detecting.setState(({ machineIds }) => {
      const ended = machineIds.indexOf(machineId);
      return { machineIds: machineIds.filter((_, index) => index !== ended) };
    });
  }
}

export const isDetectingAgents = (machineId: string): boolean =>
  detecting.getState().machineIds.includes(machineId);

export const useIsDetectingAgents = (machineId: string): boolean =>
  useStore(detecting, ({ machineIds }) => machineIds.includes(machineId));
