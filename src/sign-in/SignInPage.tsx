import { type ReactNode, useId } from 'react';
import { useWindowDimensions, View } from 'react-native';
import Svg, { Defs, RadialGradient, Rect, Stop } from 'react-native-svg';
import { Brand } from '@/sign-in/Brand';
import { Screen } from '@/ui/frame/Screen';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';

/** In windows up to this height, the page leaves no free space above its content. */
const SHORT_WINDOW = 620;

export interface SignInPageProps {
  title: string;
  titleTestID?: string;
  subtitle?: string;
  /** Shown in the upper right corner. */
  corner?: ReactNode;
  children: ReactNode;
  footer: ReactNode;
}

/** The page for signing in and for similar screens outside the app's tabs: one column below a glow. */
export function SignInPage({
  title,
  titleTestID,
  subtitle,
  corner,
  children,
  footer,
}: SignInPageProps) {
  const styles = useStyles();
  const { height } = useWindowDimensions();
  return (
    <View style={styles.page}>
      <Glow />
      <Screen
        scrolls
        scrollProps={{ keyboardDismissMode: 'on-drag' }}
        style={styles.clear}
        contentStyle={styles.column}
      >
        {/* The content is not centred but placed below a fixed space, so that it doesn't move when an
            error appears. */}
        <View style={{ height: Math.max(0, height - SHORT_WINDOW) / 4 }} />
        <View style={styles.top}>
          <Brand />
          {corner}
        </View>
        <View style={styles.titles}>
          <Text role="heading" step="largeTitle" testID={titleTestID}>
            {title}
          </Text>
          {subtitle ? (
            <Text step="secondary" tone="secondary">
              {subtitle}
            </Text>
          ) : null}
        </View>
        <View style={styles.body}>{children}</View>
        {footer}
      </Screen>
    </View>
  );
}

function Glow() {
  const { colors } = useTheme();
  const styles = useStyles();
  // If two such pages are mounted, their gradients need different ids in a browser.
  const id = useId().replace(/\W/g, '');
  return (
    <View aria-hidden style={styles.glow}>
      <Svg width="100%" height="100%" viewBox="0 0 100 100" preserveAspectRatio="none">
        <Defs>
          <RadialGradient id={id} cx={78} cy={0} r={100} gradientUnits="userSpaceOnUse">
            <Stop offset={0} stopColor={colors.brand} stopOpacity={0.2} />
            <Stop offset={0.45} stopColor={colors.brand} stopOpacity={0.07} />
            <Stop offset={0.75} stopColor={colors.brand} stopOpacity={0.015} />
            <Stop offset={1} stopColor={colors.brand} stopOpacity={0} />
          </RadialGradient>
        </Defs>
        <Rect width={100} height={100} fill={`url(#${id})`} />
      </Svg>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.bg },
  clear: { backgroundColor: 'transparent' },
  glow: { position: 'absolute', top: 0, left: 0, right: 0, height: 400, pointerEvents: 'none' },
  column: {
    width: '100%',
    maxWidth: 440,
    alignSelf: 'center',
    paddingHorizontal: 24,
    paddingVertical: 20,
  },
  top: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  titles: { gap: 8, marginTop: 28, marginBottom: 32 },
  body: { flexGrow: 1, gap: 24, paddingBottom: 24 },
}));
