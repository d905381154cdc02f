import { guide as englishGuide } from '@/i18n/en/guide';
import { guideAdvanced as englishGuideAdvanced } from '@/i18n/en/guideAdvanced';
import { addTexts } from '@/i18n/setup';
import { guide } from '@/i18n/zh/guide';
import { guideAdvanced } from '@/i18n/zh/guideAdvanced';

// The guide's texts are loaded with its code, because no other page needs them.
addTexts('zh', { ...guide, ...guideAdvanced });
addTexts('en', { ...englishGuide, ...englishGuideAdvanced });
