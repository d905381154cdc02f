export { ChatFontSizeScreen as default } from '@/settings/general/ChatFontSizeScreen';
