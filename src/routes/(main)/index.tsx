export { HomeScreen as default } from '@/projects/list/HomeScreen';
