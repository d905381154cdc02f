export { DesktopMachineDetailScreen as default } from '@/desktop/machines/detail/DesktopMachineDetailScreen';
