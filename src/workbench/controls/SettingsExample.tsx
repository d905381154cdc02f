import { useTranslation } from 'react-i18next';
import { languageOf, nextLanguage } from '@/model/text/language';
import { alert } from '@/platform/dialogs';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { SwitchRow } from '@/ui/list/SwitchRow';
import { useTheme } from '@/ui/theme/theme';

/** A complete screen made of the kit, to copy from. */
export function SettingsExample() {
  const { t, i18n } = useTranslation();
  const { isDark, setTheme } = useTheme();
  const goBack = useGoBack('/workbench/controls');
  const language = t(`lang_${languageOf(i18n.language) ?? 'en'}`);
  const switchLanguage = () => i18n.changeLanguage(nextLanguage(i18n.language));
  const setDark = (dark: boolean) => setTheme(dark ? 'dark' : 'light');

  return (
    <Screen grouped header={<AppPageHeader title={t('settings')} onBack={goBack} />}>
      <Section title={t('settings_general')}>
        <Row icon="globe-outline" title={t('language')} value={language} onPress={switchLanguage} />
        <SwitchRow icon="moon-outline" title={t('theme_dark')} on={isDark} onChange={setDark} />
      </Section>
      <Section note={t('account_delete_warning')}>
        <Row destructive title={t('account_delete')} onPress={() => alert('Only an example')} />
      </Section>
    </Screen>
  );
}
