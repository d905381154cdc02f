export { LoginScreen as default } from '@/sign-in/LoginScreen';
