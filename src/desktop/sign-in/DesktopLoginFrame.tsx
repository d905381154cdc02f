import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, useWindowDimensions, View } from 'react-native';
import { toggleLanguage } from '@/i18n/catalogs';
import { type Language, languageOf, nextLanguage } from '@/model/text/language';
import { LegalLine } from '@/sign-in/LegalLine';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { keyboardRing } from '@/ui/desktop/focusRing';
import { keepsWindow, movesWindow } from '@/ui/desktop/windowDrag';
import { Logo } from '@/ui/picture/Logo';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';

/** If the window is less high than this, the form starts at the top and has smaller margins. */
const SHORT_WINDOW = 640;

/**
 * Texts that say what opens after the sign-in, if a link led to it. `prefix` is the start of the link's path.
 */
const INTENTS = [
  { prefix: '/spaces/', text: 'desktop_login_continue_room' },
  { prefix: '/machine-invites/', text: 'desktop_login_continue_machine_invite' },
  { prefix: '/authorize/', text: 'desktop_login_continue_authorization' },
] as const;

interface Props {
  title: string;
  /** The page that opens after the sign-in. The caller has checked it with `sanitizeAuthRedirect`. */
  redirectTo: string;
  children: ReactNode;
}

/** The signed-out window: one narrow column. */
export function DesktopLoginFrame({ title, redirectTo, children }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const isShort = useWindowDimensions().height < SHORT_WINDOW;
  const intent = INTENTS.find(({ prefix }) => redirectTo.startsWith(prefix));
  return (
    <View testID="desktop-login-surface" style={styles.surface}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, isShort && styles.short]}
      >
        <View role="main" style={styles.panel}>
          <View style={styles.intro}>
            <View aria-hidden style={styles.logo}>
              <Logo size={30} />
            </View>
            <Text role="heading" step="desktop.pageTitle" centred>
              {title}
            </Text>
            <Text step="desktop.body" tone="secondary" centred>
              {t('desktop_login_subtitle')}
            </Text>
          </View>
          {intent && (
            <View aria-live="polite" testID="desktop-login-intent" style={styles.intent}>
              <Text step="desktop.body">{t(intent.text)}</Text>
            </View>
          )}
          {children}
          <LegalLine step="desktop.metadata" />
        </View>
      </ScrollView>
      <View style={styles.bar} {...movesWindow}>
        <LanguageButton />
      </View>
    </View>
  );
}

/** `switchTo` is what a screen reader says when a press on the button leads to this language. */
const LANGUAGE_NAMES: Record<Language, { name: string; switchTo: string }> = {
  zh: { name: '中文', switchTo: 'Switch to Chinese' },
  en: { name: 'EN', switchTo: '切换为英文' },
};

function LanguageButton() {
  const { colors } = useTheme();
  const styles = useStyles();
  const { language } = useTranslation().i18n;
  const current = LANGUAGE_NAMES[languageOf(language) ?? 'en'];
  const next = LANGUAGE_NAMES[nextLanguage(language)];

  return (
    <Pressable
      role="button"
      accessibilityLabel={next.switchTo}
      onPress={toggleLanguage}
      style={[styles.language, keyboardRing(colors.brand)]}
      {...{ dataSet: { ...keepsWindow.dataSet, desktopNoDrag: 'true' } }}
    >
      <Text step="desktop.control" tone="secondary">
        {`${current.name} / ${next.name}`}
      </Text>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  surface: { flex: 1, overflow: 'hidden', backgroundColor: colors.bg },
  content: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 56 },
  short: { justifyContent: 'flex-start', paddingHorizontal: 24, paddingBottom: 24 },
  panel: { width: '100%', maxWidth: 420, gap: 20 },
  intro: { alignItems: 'center', gap: 6 },
  logo: {
    width: 52,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: 10,
    borderWidth: 1,
    borderRadius: 13,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  intent: {
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: desktopControlMetrics.radiusContainer,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  bar: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    height: desktopControlMetrics.headerHeight,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    paddingHorizontal: 12,
  },
  language: {
    minWidth: desktopControlMetrics.compactControlHeight,
    minHeight: desktopControlMetrics.compactControlHeight,
    justifyContent: 'center',
    paddingHorizontal: 10,
    borderRadius: desktopControlMetrics.radiusControl,
  },
}));
