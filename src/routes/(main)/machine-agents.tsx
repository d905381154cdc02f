export { MachineAgentsScreen as default } from '@/machines/tools/MachineAgentsScreen';
