import { createContext, type ReactNode, type Ref, useContext } from 'react';
import {
  type ScrollView,
  type ScrollViewProps,
  type StyleProp,
  View,
  type ViewStyle,
} from 'react-native';
import { type Edge, SafeAreaView, useSafeAreaInsets } from 'react-native-safe-area-context';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import { PageBody } from './PageBody';

/**
 * True inside a frame that has its own bar at the lower edge, such as the root tabs. Screens then leave no
 * space there.
 */
export const BottomEdgeTaken = createContext(false);

interface ScreenProps {
  header?: ReactNode;
  /** For sections and cards: a scrolling column on a background of another colour. */
  grouped?: boolean;
  /** Whether the content scrolls. Set this to false around a list that scrolls by itself. */
  scrolls?: boolean;
  scrollProps?: ScrollViewProps & { ref?: Ref<ScrollView> };
  /** The edges at which the screen leaves space for the system's bars. */
  edges?: readonly Edge[];
  /** If false, the keyboard may cover the content. */
  avoidsKeyboard?: boolean;
  /** Stays below the content and above the keyboard. */
  footer?: ReactNode;
  style?: StyleProp<ViewStyle>;
  contentStyle?: StyleProp<ViewStyle>;
  testID?: string;
  children?: ReactNode;
}

export function Screen(props: ScreenProps) {
  const { grouped = false, scrolls = grouped, footer } = props;
  const { edges = ['top', 'right', 'bottom', 'left'] } = props;
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const keepsBottom = !useContext(BottomEdgeTaken) && edges.includes('bottom');
  // Scrolling content is also visible behind the system's bar at the lower edge. At the end of the content,
  // there is enough space above the bar.
  const scrollsUnder = keepsBottom && scrolls && !footer;
  const framesBottom = keepsBottom && !scrollsUnder;

  return (
    <SafeAreaView
      edges={edges.filter((edge) => edge !== 'bottom')}
      style={[styles.page, props.style]}
      testID={props.testID}
    >
      {props.header}
      <PageBody
        avoidsKeyboard={props.avoidsKeyboard}
        scrollProps={
          scrolls
            ? {
                ...props.scrollProps,
                contentContainerStyle: [styles.grow, scrollsUnder && { paddingBottom: bottom }],
              }
            : undefined
        }
        footer={footer}
        style={[styles.fill, grouped && styles.ground]}
      >
        <View
          role="main"
          style={[
            scrolls ? styles.grow : styles.fill,
            grouped && styles.column,
            props.contentStyle,
          ]}
        >
          {props.children}
        </View>
      </PageBody>
      {framesBottom && <View style={[{ height: bottom }, grouped && styles.ground]} />}
    </SafeAreaView>
  );
}

const useStyles = themedStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.bg },
  ground: { backgroundColor: colors[metrics.page.ground] },
  fill: { flex: 1 },
  grow: { flexGrow: 1 },
  column: {
    width: '100%',
    maxWidth: metrics.page.maxWidth,
    alignSelf: 'center',
    gap: metrics.page.gap,
    padding: 16,
    paddingBottom: metrics.page.paddingBottom,
  },
}));
