export { BareSettingsScreen as default } from '@/shell/BareSettingsScreen';
