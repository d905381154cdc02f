export { AddMachineScreen as default } from '@/machines/add/AddMachineScreen';
