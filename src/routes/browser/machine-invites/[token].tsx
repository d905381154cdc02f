export { BrowserMachineInvite as default } from '@/web/account/BrowserMachineInvite';
