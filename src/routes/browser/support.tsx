export { SupportPage as default } from '@/web/support/SupportPage';
