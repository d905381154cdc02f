export { SpacesScreen as default } from '@/rooms/list/SpacesScreen';
