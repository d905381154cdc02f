export { RetiredExternalChannelScreen as default } from '@/chat/retired/RetiredExternalChannelScreen';
