/*
 * Shows the public support page: an introduction, a panel with the guide, privacy and email
 * entries, the contact options, and a way back to the home page. Most texts come from the page's
 * own copy in the current web language, the rest from the translation catalog. The window's width
 * selects between a wide layout and one for phones.
 */
import { useTranslation } from 'react-i18next';
import { useWindowDimensions, View, type ViewStyle } from 'react-native';
import { siteAddress } from '@/service/http/serverAddress';
import { SUPPORT_EMAIL } from '@/service/settings';
import { ContactOptions } from '@/settings/contact/ContactOptions';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { PublicPage } from '@/web/frame/PublicPage';
import { pageTypography } from '@/web/frame/pageTypography';
import { SiteHeader } from '@/web/frame/SiteHeader';
import { WebLink } from '@/web/frame/WebLink';
import { webLanguage } from '@/web/frame/webTexts';
import { PUBLIC_SUPPORT_COPY } from '@/web/support/publicSupportCopy';
import { SupportLink } from '@/web/support/SupportLink';

/** Narrower windows get the phone's layout. */
const PHONE_WIDTH = 600;

/**
 * The title is looked up here as well as in `Support`, because the surrounding page needs it too.
 */
export function SupportPage() {
  const { title } = PUBLIC_SUPPORT_COPY[webLanguage()];
  return (
    <PublicPage title={title} style={wash} testID="support-page">
      <SiteHeader />
      <Support />
    </PublicPage>
  );
}

function Support() {
  const { t } = useTranslation();
  const styles = useStyles();
  // The hook renders again when the window is resized, so the layout follows. A width of 599 gets
  // the phone's layout and 600 the wide one.
  const isPhone = useWindowDimensions().width < PHONE_WIDTH;
  const copy = PUBLIC_SUPPORT_COPY[webLanguage()];
  // The phone styles come second in their arrays and override single values, such as a top padding
  // of 54 instead of 82. The title's two styles replace each other instead, so each must be
  // complete. If no support email is set, its entry shows the catalog's text and gets an empty
  // address, which makes it a plain row.
  return (
    <View role="main" style={[styles.content, isPhone && styles.phoneContent]}>
      <View style={styles.introduction}>
        <Text tone="brand" style={styles.eyebrow}>
          {copy.eyebrow}
        </Text>
        <Text role="heading" aria-level={1} style={isPhone ? styles.phoneTitle : styles.title}>
          {copy.title}
        </Text>
        <Text tone="secondary" style={styles.description}>
          {copy.description}
        </Text>
      </View>
      <View style={[styles.panel, isPhone && styles.phonePanel]}>
        <SupportLink
          icon="book-outline"
          title={copy.guideTitle}
          text={copy.guideDescription}
          href="/docs"
        />
        <SupportLink
          icon="shield-checkmark-outline"
          title={copy.privacyTitle}
          text={copy.privacyDescription}
          href="/privacy"
        />
        <SupportLink
          icon="mail-outline"
          title={copy.emailTitle}
          text={SUPPORT_EMAIL || t('support_email_unpublished')}
          href={SUPPORT_EMAIL && `mailto:${SUPPORT_EMAIL}`}
        />
        <View style={styles.contact}>
          <ContactOptions />
        </View>
      </View>
      <WebLink href={siteAddress('/')} style={styles.back}>
        <Text step="compactAction" tone="brand">{`←  ${copy.back}`}</Text>
      </WebLink>
    </View>
  );
}

/**
 * The cast lets a CSS gradient pass as a React Native view style. The constant may stand below
 * `SupportPage` because it is read when the page renders, after the module has loaded.
 */
const wash = {
  backgroundImage: 'linear-gradient(135deg, #e3edff 0%, #f8fbff 48%, #e6efff 100%)',
} as ViewStyle;

/**
 * `content` fills the window up to 920 and is centred beyond that. In `eyebrow`, the letter
 * spacing must follow the spread, or the shared typography could override it.
 */
const useStyles = themedStyles((colors) => ({
  content: {
    width: '100%',
    maxWidth: 920,
    alignSelf: 'center',
    gap: 36,
    paddingHorizontal: 20,
    paddingTop: 82,
    paddingBottom: 64,
  },
  phoneContent: { paddingTop: 54 },
  introduction: { maxWidth: 680, gap: 14 },
  eyebrow: { ...pageTypography.eyebrow, letterSpacing: 3 },
  title: { fontSize: 48, lineHeight: 58, fontWeight: '800' },
  phoneTitle: { fontSize: 38, lineHeight: 46, fontWeight: '800' },
  description: { maxWidth: 640, fontSize: 18, lineHeight: 29 },
  panel: {
    gap: 6,
    padding: 28,
    borderRadius: 28,
    backgroundColor: colors.bg,
    boxShadow: '0px 18px 48px rgba(37, 72, 140, 0.10)',
  },
  phonePanel: { padding: 18, borderRadius: 22 },
  contact: {
    marginTop: 14,
    paddingTop: 28,
    borderTopWidth: 1,
    borderTopColor: colors.border,
    alignItems: 'center',
  },
  back: { alignSelf: 'flex-start', minHeight: 44, justifyContent: 'center' },
}));
