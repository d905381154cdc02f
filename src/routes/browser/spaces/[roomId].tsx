export { ScopedRoomScreen as default } from '@/web/room/ScopedRoomScreen';
