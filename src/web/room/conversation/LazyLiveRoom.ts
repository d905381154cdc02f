import { lazyPage } from '@/web/frame/lazyPage';

/** Loads the room's code separately: it is larger than the gate, which most people see first. */
export const fetchLiveRoom = async () => (await import('./LiveRoom')).LiveRoom;

export const LazyLiveRoom = lazyPage(fetchLiveRoom);
