import { type Language, nextLanguage } from '@/model/text/language';
import { languageSwitch } from '@/web/frame/LanguageButton';

/** The texts of the support page that are not in the text catalogs. */
export const PUBLIC_SUPPORT_COPY = {
  zh: {
    ...languageSwitch[nextLanguage('zh')],
    eyebrow: '支持',
    title: '需要帮助？',
    description: '查看安装、配对、群聊、语音通话与远程接管指南，或直接联系我们。',
    guideTitle: '使用指南',
    guideDescription: '选择手机或桌面版，连接电脑、准备 AI 并开始使用。',
    privacyTitle: '隐私与账号',
    privacyDescription: '了解数据处理、保留期限与账号注销。',
    emailTitle: '邮件支持',
    back: '返回Vantorel首页',
  },
  en: {
    ...languageSwitch[nextLanguage('en')],
    eyebrow: 'SUPPORT',
    title: 'How can we help?',
    description:
      'Find help for setup, pairing, rooms, voice calls, and remote Agent control—or contact us directly.',
    guideTitle: 'User guide',
    guideDescription:
      'Choose mobile or desktop, connect a computer, prepare an AI and get started.',
    privacyTitle: 'Privacy and account',
    privacyDescription: 'Review data handling, retention, and account deletion.',
    emailTitle: 'Email support',
    back: 'Back to Vantorel',
  },
} satisfies Record<Language, Record<string, string>>;
