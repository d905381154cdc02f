import type { ServiceChange } from '@/service/http/serviceChanges';
import type { ChangeScenes } from '@/sync/testing/changeScene';

/** Machines at the service, and requests that change something on a machine. */
export const MACHINE_CHANGES = {} satisfies Partial<ChangeScenes<ServiceChange>>;
