export { DesktopSettingsRoute as default } from '@/desktop/shell/DesktopSettingsRoute';
