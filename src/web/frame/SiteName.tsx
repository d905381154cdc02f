/*
 * Shows the translated product name inside one link to the root of the site, with the logo before
 * it unless `hidesLogo` is set. Picture and text share the link, so a click on either opens the
 * home page.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { siteAddress } from '@/service/http/serverAddress';
import { Logo } from '@/ui/picture/Logo';
import { Text } from '@/ui/Text';
import { WebLink } from '@/web/frame/WebLink';

/** The product's name, with a link to the home page of the site. */
export function SiteName({ hidesLogo }: { hidesLogo?: boolean }) {
  const { t } = useTranslation();
  return (
    <WebLink href={siteAddress('/')} style={styles.link}>
      {!hidesLogo && <Logo size={24} />}
      <Text step="navigationTitle">{t('app_name')}</Text>
    </WebLink>
  );
}

const styles = StyleSheet.create({
  link: { minHeight: 44, flexDirection: 'row', alignItems: 'center', gap: 8 },
});
