export { ChatGallery as default } from '@/workbench/chat/ChatGallery';
