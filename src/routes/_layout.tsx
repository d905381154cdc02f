export { PhoneRootLayout as default } from '@/shell/PhoneRootLayout';
