export { DesktopAttachmentPreviewScreen as default } from '@/desktop/chat/preview/DesktopAttachmentPreviewScreen';
