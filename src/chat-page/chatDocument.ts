import type { TFunction } from 'i18next';
import type { ChatWebViewTheme } from '@/chat-page/channel';
import { createChatHtml } from '@/chat-page/chatHtml';
import { chatPageTexts } from '@/chat-page/chatPageTexts';
import { i18n } from '@/i18n/setup';

/** The conversation page as a document in the app's language. */
export const chatDocument = (t: TFunction, theme: ChatWebViewTheme, desktop?: boolean): string =>
  createChatHtml({ language: i18n.language, texts: chatPageTexts(t), theme, desktop });
