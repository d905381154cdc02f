import { lazyPage } from '@/web/frame/lazyPage';

/**
 * Downloads the script of the room's page only when it is needed. It is larger than that of `RoomAccessGate`,
 * which most people see first.
 */
export const fetchLiveRoom = async () => (await import('./LiveRoom')).LiveRoom;

export const LazyLiveRoom = lazyPage(fetchLiveRoom);
