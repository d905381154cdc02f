import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { alert } from '@/platform/dialogs';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { switchWebLanguage, webLanguage } from '@/web/frame/webTexts';

/** The button's label in each language. It names the other language. */
export const languageSwitch = {
  zh: { language: 'EN', languageLabel: 'Switch to English' },
  en: { language: '中', languageLabel: '切换到中文' },
} as const;

interface Props {
  /** Without a border, like the other buttons in a screen's header. */
  plain?: boolean;
}

export function LanguageButton({ plain }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const [busy, setBusy] = useState(false);
  const current = webLanguage();
  const { language, languageLabel } = languageSwitch[current];

  async function change() {
    setBusy(true);
    await switchWebLanguage(current === 'zh' ? 'en' : 'zh').catch(() =>
      alert(t('room_browser_load_failed')),
    );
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
