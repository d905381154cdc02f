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

/** True inside a frame that has a bar of its own at the lower edge, as the root tabs have. */
export const BottomEdgeTaken = createContext(false);

interface ScreenProps {
  header?: ReactNode;
  /** Sections and cards on their own ground, in a column that scrolls. */
  grouped?: boolean;
  /** Leave it off around a list that scrolls by itself. */
  scrolls?: boolean;
  scrollProps?: ScrollViewProps & { ref?: Ref<ScrollView> };
  /** Where it keeps clear of the system's bars. */
  edges?: readonly Edge[];
  /** Unless it is false, the keyboard covers nothing. */
  avoidsKeyboard?: boolean;
  /** Stays below the content and above the keyboard. */
  footer?: ReactNode;
  style?: StyleProp<ViewStyle>;
  contentStyle?: StyleProp<ViewStyle>;
  testID?: string;
  children?: ReactNode;
}

/** The frame of a screen. */
export function Screen(props: ScreenProps) {
  const { grouped = false, scrolls = grouped, footer } = props;
  const { edges = ['top', 'right', 'bottom', 'left'] } = props;
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const keepsBottom = !useContext(BottomEdgeTaken) && edges.includes('bottom');
  // What scrolls passes under the system's bar, and only its end keeps clear of it.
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
