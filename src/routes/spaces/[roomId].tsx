export { RoomRoute as default } from '@/shell/RoomRoute';
