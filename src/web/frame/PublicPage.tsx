import { type ReactNode, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { declarePage } from '@/platform/pageHead';
import { FixedTheme } from '@/ui/theme/theme';

interface Props {
  title: string;
  /** Stays while the page scrolls. */
  header?: ReactNode;
  /** Gets how much of the page has passed the upper edge. */
  onScroll?(position: number): void;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
  testID: string;
}

/** A page that everybody may read. It is light, as the site is that it belongs to. */
export function PublicPage({ title, header, onScroll, style, children, testID }: Props) {
  const { t } = useTranslation();
  const pageTitle = `${title} · ${t('app_name')}`;
  useEffect(() => declarePage(pageTitle), [pageTitle]);
  const scroller = useRef<ScrollView>(null);
  // The keys that scroll a page reach only the part of it that has the focus.
  useEffect(() => scroller.current?.getScrollableNode().focus({ preventScroll: true }), []);
  return (
    <FixedTheme value="light">
      <View style={[styles.page, lightScrollBars]} testID={testID}>
        {header}
        <ScrollView
          ref={scroller}
          tabIndex={-1}
          style={unmarked}
          onScroll={onScroll && (({ nativeEvent }) => onScroll(nativeEvent.contentOffset.y))}
          scrollEventThrottle={100}
          contentContainerStyle={[styles.content, style]}
        >
          {children}
        </ScrollView>
      </View>
    </FixedTheme>
  );
}

/** The browser's dark ones would come with the system's dark theme. */
const lightScrollBars = { colorScheme: 'light' } as object as ViewStyle;

/** The page itself has the focus, which needs no mark. */
const unmarked = { outlineStyle: 'none' } as object as ViewStyle;

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: '#ffffff' },
  content: { flexGrow: 1 },
});
