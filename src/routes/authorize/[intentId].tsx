export { DeviceAuthorizationScreen as default } from '@/sign-in/authorization/DeviceAuthorizationScreen';
