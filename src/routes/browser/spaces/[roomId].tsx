export { GuestRoomScreen as default } from '@/web/room/GuestRoomScreen';
