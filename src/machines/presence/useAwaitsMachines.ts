import { useMachinesStore } from '@/model/stores/machinesStore';

/** No machine is known, but the service has not answered yet. */
export const useAwaitsMachines = (): boolean =>
  useMachinesStore(
    ({ machines, loading, remoteResolved }) =>
      machines.length === 0 && (loading || !remoteResolved),
  );
