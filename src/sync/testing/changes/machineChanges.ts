import type { ServiceChange } from '@/service/http/serviceChanges';
import type { StageChange } from '@/sync/testing/changeScene';

/** Machines at the service, and requests that change something on a machine. */
export const MACHINE_CHANGES = {} satisfies Partial<Record<ServiceChange, StageChange>>;
