export { DesktopEntryRoute as default } from '@/shell/DesktopEntryRoute';
