import { type ReactNode, useId } from 'react';
import {
  KeyboardAvoidingView,
  ScrollView,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import Svg, { Defs, RadialGradient, Rect, Stop } from 'react-native-svg';
import { Brand } from '@/sign-in/Brand';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

/** In a window up to this height the page needs all of it. */
const SHORT_WINDOW = 620;

interface Props {
  title: string;
  titleTestID?: string;
  subtitle?: string;
  children: ReactNode;
  /** Stands at the lower edge. */
  footer: ReactNode;
}

/** The page of everything that a person sees outside the app's tabs: one column under a glow. */
export function SignInPage({ title, titleTestID, subtitle, children, footer }: Props) {
  const { colors } = useTheme();
  const { height } = useWindowDimensions();
  return (
    <View style={[styles.fill, { backgroundColor: colors.bg }]}>
      <Glow />
      <SafeAreaView style={styles.fill}>
        <KeyboardAvoidingView behavior="padding" style={styles.fill}>
          <ScrollView
            contentContainerStyle={styles.column}
            keyboardShouldPersistTaps="handled"
            keyboardDismissMode="on-drag"
          >
            {/* Room above, not centring: the form stays put when an error comes and goes. */}
            <View style={{ height: Math.max(0, height - SHORT_WINDOW) / 4 }} />
            <Brand />
            <View style={styles.titles}>
              <Text
                role="heading"
                style={[mobileTypography.largeTitle, { color: colors.text }]}
                testID={titleTestID}
              >
                {title}
              </Text>
              {subtitle ? (
                <Text style={[mobileTypography.secondary, { color: colors.textSecondary }]}>
                  {subtitle}
                </Text>
              ) : null}
            </View>
            <View role="main" style={styles.body}>
              {children}
            </View>
            {footer}
          </ScrollView>
        </KeyboardAvoidingView>
      </SafeAreaView>
    </View>
  );
}

function Glow() {
  const { colors } = useTheme();
  // Two such pages can be mounted at once, and a browser has one space of ids for both.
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

const styles = StyleSheet.create({
  fill: { flex: 1 },
  glow: { position: 'absolute', top: 0, left: 0, right: 0, height: 400, pointerEvents: 'none' },
  column: {
    flexGrow: 1,
    width: '100%',
    maxWidth: 440,
    alignSelf: 'center',
    paddingHorizontal: 24,
    paddingVertical: 20,
  },
  titles: { gap: 8, marginTop: 28, marginBottom: 32 },
  body: { flexGrow: 1, gap: 24, paddingBottom: 24 },
});
