import { guide as englishGuide } from '@/i18n/en/guide';
import { guideAdvanced as englishGuideAdvanced } from '@/i18n/en/guideAdvanced';
import { addAllTexts } from '@/i18n/setup';
import { guide } from '@/i18n/zh/guide';
import { guideAdvanced } from '@/i18n/zh/guideAdvanced';

// The guide's texts are loaded with its code, because no other page needs them.
addAllTexts({
  zh: { ...guide, ...guideAdvanced },
  en: { ...englishGuide, ...englishGuideAdvanced },
});
