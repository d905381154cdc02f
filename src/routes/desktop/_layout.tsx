export { DesktopRootLayout as default } from '@/desktop/shell/DesktopRootLayout';
