export { DesktopHomeRoute as default } from '@/desktop/shell/DesktopHomeRoute';
