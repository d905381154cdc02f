export { MachineDetailScreen as default } from '@/machines/detail/MachineDetailScreen';
