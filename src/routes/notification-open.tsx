export { NativeNotificationOpenScreen as default } from '@/shell/push/NativeNotificationOpenScreen';
