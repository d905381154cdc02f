export { NativeRoomInviteScreen as default } from '@/rooms/join/NativeRoomInviteScreen';
