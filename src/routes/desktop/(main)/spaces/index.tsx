export { DesktopSpacesScreen as default } from '@/desktop/rooms/DesktopSpacesScreen';
