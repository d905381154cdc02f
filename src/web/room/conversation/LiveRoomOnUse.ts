import { pageOnUse } from '@/web/frame/pageOnUse';

/** Its code is larger than that of the gate, which most people see first. */
export const fetchLiveRoom = async () => (await import('./LiveRoom')).LiveRoom;

export const LiveRoomOnUse = pageOnUse(fetchLiveRoom);
