import type { ServiceChange } from '@/service/http/serviceChanges';
import type { ChangeScenes } from '@/sync/testing/changeScene';

/** Rooms, their members and invitations, and guests in a browser. */
export const ROOM_CHANGES = {} satisfies Partial<ChangeScenes<ServiceChange>>;
