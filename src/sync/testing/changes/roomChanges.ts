import type { ServiceChange } from '@/service/http/serviceChanges';
import type { StageChange } from '@/sync/testing/changeScene';

/** Rooms, their members and invitations, and guests in a browser. */
export const ROOM_CHANGES = {} satisfies Partial<Record<ServiceChange, StageChange>>;
