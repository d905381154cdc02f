import { useMachinesStore } from '@/model/stores/machinesStore';

/** No machine is known, and the service has yet to say whether there is one. */
export const useAwaitsMachines = (): boolean =>
  useMachinesStore(
    ({ machines, loading, remoteResolved }) =>
      machines.length === 0 && (loading || !remoteResolved),
  );
