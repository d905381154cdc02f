export { DesktopMachineAgentsScreen as default } from '@/desktop/machines/tools/DesktopMachineAgentsScreen';
