export { CreateProjectScreen as default } from '@/projects/create/CreateProjectScreen';
