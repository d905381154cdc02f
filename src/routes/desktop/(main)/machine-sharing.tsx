export { DesktopMachineSharingScreen as default } from '@/desktop/machines/sharing/DesktopMachineSharingScreen';
