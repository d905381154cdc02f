export { MachineInstallScreen as default } from '@/machines/install/MachineInstallScreen';
