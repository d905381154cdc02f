export { ChatAttachmentPreviewScreen as default } from '@/files/preview/attachment/ChatAttachmentPreviewScreen';
