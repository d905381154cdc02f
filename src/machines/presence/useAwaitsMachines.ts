import { useMachinesStore } from '@/model/stores/machinesStore';

/** Whether no machine is known yet because the service has not answered. */
export const useAwaitsMachines = (): boolean =>
  useMachinesStore(
    ({ machines, loading, remoteResolved }) =>
      machines.length === 0 && (loading || !remoteResolved),
  );
