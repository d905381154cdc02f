import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { DESKTOP_COMPACT_NAVIGATION_RAIL_WIDTH } from '@/desktop/window/sidebarWidth';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { keyboardRing } from '@/ui/desktop/focusRing';
import { keepsWindow, movesWindow } from '@/ui/desktop/windowDrag';
import { Icon } from '@/ui/Icon';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';

/** The narrow strip that replaces the hidden sidebar, with a button that shows the sidebar again. */
export function NavigationRail(props: { overlayOpen: boolean; onToggle: () => void }) {
  const { overlayOpen, onToggle } = props;
  const { t } = useTranslation();
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View testID="desktop-navigation-rail" style={styles.rail} {...movesWindow}>
      <Pressable
        role="button"
        accessibilityLabel={t(overlayOpen ? 'desktop_hide_navigation' : 'desktop_show_navigation')}
        aria-expanded={overlayOpen}
        onPress={onToggle}
        testID="desktop-navigation-toggle"
        style={(state) => [
          styles.toggle,
          state.pressed && styles.pressed,
          keyboardRing(colors.brand),
        ]}
        {...keepsWindow}
      >
        <Icon name={overlayOpen ? 'close' : 'menu'} size={22} tone="secondary" />
      </Pressable>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  rail: {
    width: DESKTOP_COMPACT_NAVIGATION_RAIL_WIDTH,
    zIndex: 30,
    alignItems: 'center',
    paddingTop: desktopControlMetrics.headerHeight + 4,
    borderRightWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.sidebarBackground,
  },
  toggle: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: desktopControlMetrics.radiusControl,
  },
  pressed: { backgroundColor: colors.surfaceHover },
}));
