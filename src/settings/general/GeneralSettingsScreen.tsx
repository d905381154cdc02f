/*
 * Lists the chat font size, the theme and the language with their current values. The font size
 * row opens a screen of its own, while the other two change the setting directly with each press,
 * without a menu. The values are read from hooks, so the rows show the new setting after a change.
 */
import { useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import { toggleLanguage } from '@/i18n/catalogs';
import { languageOf } from '@/model/text/language';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { useEscapeKey } from '@/ui/modal/useModalFocus';
import { useTheme } from '@/ui/theme/theme';

/**
 * Each mode names the one that a press leads to. The three form a ring: from light to dark, to
 * system and back to light. A new mode must be linked into it, or it cannot be reached by
 * pressing.
 */
const themes = {
  light: { icon: 'sunny-outline', next: 'dark' },
  dark: { icon: 'moon-outline', next: 'system' },
  system: { icon: 'desktop-outline', next: 'light' },
} as const;

/** The preferences that stay on this device. */
export function GeneralSettingsScreen() {
  const { t, i18n } = useTranslation();
  const router = useRouter();
  const goBack = useGoBack('/(main)/profile');
  useEscapeKey(true, goBack);
  const { size } = useChatFontSize();
  const { mode, setTheme } = useTheme();

  // Value labels are looked up by a key made from the setting, such as `theme_dark`. If
  // `languageOf` gives no language, the English label is shown.
  return (
    <Screen
      grouped
      header={<AppPageHeader title={t('settings_general')} onBack={goBack} />}
      scrollProps={{ testID: 'general-settings-scroll-view' }}
      testID="general-settings-screen"
    >
      <Section>
        <Row
          icon="text-outline"
          title={t('chat_font_size')}
          value={t(`chat_font_${size}`)}
          valueWraps
          onPress={() => router.navigate('/(main)/chat-font-size')}
          testID="settings-chat-font-size"
        />
        <Row
          icon={themes[mode].icon}
          title={t('theme')}
          value={t(`theme_${mode}`)}
          valueWraps
          onPress={() => setTheme(themes[mode].next)}
          testID="settings-theme"
        />
        <Row
          icon="globe-outline"
          title={t('language')}
          value={t(`lang_${languageOf(i18n.language) ?? 'en'}`)}
          valueWraps
          onPress={toggleLanguage}
          testID="settings-language"
        />
      </Section>
    </Screen>
  );
}
