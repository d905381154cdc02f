export { MachinesScreen as default } from '@/machines/list/MachinesScreen';
