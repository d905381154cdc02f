import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type Language, nextLanguage } from '@/model/text/language';
import { alert } from '@/platform/dialogs';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { switchWebLanguage, webLanguage } from '@/web/frame/webTexts';

/** What the button says for the language that it switches to. */
export const languageSwitch: Record<Language, { language: string; languageLabel: string }> = {
  zh: { language: '中', languageLabel: '切换到中文' },
  en: { language: 'EN', languageLabel: 'Switch to English' },
};

interface Props {
  /** Without a border, like the other buttons in a screen's header. */
  plain?: boolean;
}

export function LanguageButton({ plain }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const [busy, setBusy] = useState(false);
  const next = nextLanguage(webLanguage());
  const { language, languageLabel } = languageSwitch[next];

  async function change() {
    setBusy(true);
    await switchWebLanguage(next).catch(() => alert(t('room_browser_load_failed')));
    setBusy(false);
  }

  return (
    <AccessibleButton
      accessibilityLabel={languageLabel}
      busy={busy}
      onPress={change}
      style={({ pressed }) => [styles.button, !plain && styles.outlined, pressed && styles.pressed]}
      testID="web-language"
    >
      {busy ? <Spinner aria-hidden /> : <Text step="compactAction">{language}</Text>}
    </AccessibleButton>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
  },
  outlined: { borderWidth: 1, borderColor: colors.avatarGroupBg, backgroundColor: colors.bg },
  pressed: { backgroundColor: colors.surfaceHover },
}));
