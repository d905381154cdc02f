export { DesktopLoginScreen as default } from '@/desktop/sign-in/DesktopLoginScreen';
