export { MachineSharingScreen as default } from '@/machines/sharing/MachineSharingScreen';
