import { type ReactNode, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { declarePage } from '@/platform/pageHead';
import { FixedTheme } from '@/ui/theme/theme';

interface Props {
  title: string;
  /** Stays at the top while the page scrolls. */
  header?: ReactNode;
  /** Called with the distance scrolled. */
  onScroll?(position: number): void;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
  testID: string;
}

/** A public page. It always uses the light theme, like the rest of the site. */
export function PublicPage({ title, header, onScroll, style, children, testID }: Props) {
  const { t } = useTranslation();
  const pageTitle = `${title} · ${t('app_name')}`;
  useEffect(() => declarePage(pageTitle), [pageTitle]);
  const scroller = useRef<ScrollView>(null);
  // Keys scroll only the focused part of a page, so focus the text.
  useEffect(() => scroller.current?.getScrollableNode().focus({ preventScroll: true }), []);
  return (
    <FixedTheme value="light">
      <View style={[styles.page, lightScrollBars]} testID={testID}>
        {header}
        <ScrollView
          ref={scroller}
          tabIndex={-1}
          style={noOutline}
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

/** With a dark system theme, the browser would draw dark scroll bars. */
const lightScrollBars = { colorScheme: 'light' } as object as ViewStyle;

/** No outline for the focused page itself. */
const noOutline = { outlineStyle: 'none' } as object as ViewStyle;

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: '#ffffff' },
  content: { flexGrow: 1 },
});
