export { WebLayout as default } from '@/web/frame/WebLayout';
