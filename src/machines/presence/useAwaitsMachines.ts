import { useMachinesStore } from '@/model/stores/machinesStore';

/** Whether no machine is known because the service has not listed any. It may have refused the list. */
export const useAwaitsMachines = (): boolean =>
  useMachinesStore(
    ({ machines, loading, remoteResolved }) =>
      machines.length === 0 && (loading || !remoteResolved),
  );
