import { StyleSheet, View } from 'react-native';
import { LanguageButton } from '@/web/frame/LanguageButton';
import { SiteName } from '@/web/frame/SiteName';

/** The header of a page of the site. It scrolls with the page. */
export function SiteHeader() {
  return (
    <View role="banner" style={styles.header}>
      <SiteName />
      <LanguageButton />
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    width: '100%',
    maxWidth: 1120,
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 20,
    paddingVertical: 14,
  },
});
