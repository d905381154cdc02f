import type { TFunction } from 'i18next';
import type { ChatWebViewTheme } from '@/chat-page/channel';
import { createChatHtml } from '@/chat-page/chatHtml';
import { chatPageTexts } from '@/chat-page/chatPageTexts';

/** The conversation page as a document in the language of `t`. */
export const chatDocument = (t: TFunction, theme: ChatWebViewTheme, desktop?: boolean): string =>
  createChatHtml({ texts: chatPageTexts(t), theme, desktop });
