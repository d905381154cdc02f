export { PrivacyPage as default } from '@/web/privacy/PrivacyPage';
