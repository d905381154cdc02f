export { DesktopChatScreen as default } from '@/desktop/chat/DesktopChatScreen';
