export { DesktopMachinesRoute as default } from '@/desktop/machines/DesktopMachinesRoute';
