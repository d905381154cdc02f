export { MachineInviteScreen as default } from '@/machines/invitation/MachineInviteScreen';
