export { DesktopMainLayout as default } from '@/desktop/shell/DesktopMainLayout';
