import { memo, type Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { RoomApprovalDot } from '@/rooms/approvals/RoomApprovalDot';
import { UpgradeDot } from '@/settings/update/UpgradeDot';
import { useUpgradeIsDue } from '@/settings/update/useSettingsUpgradeBadges';
import { type MobileRootTab, mobileRootTabs, rootTabs } from '@/shell/tabs/mobileRootTab';
import { useUnreadNavigation } from '@/shell/tabs/unreadNavigation';
import { useRootTabs } from '@/shell/tabs/useRootTabs';
import { Icon } from '@/ui/Icon';
import { UnreadCountBadge } from '@/ui/status/CountBadge';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

const ICON_SIZE = 23;

/** Shown at the bottom of each root screen. `active` is the tab of that screen. */
export function MobileRootTabBar({ active }: { active: MobileRootTab }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { press, activeTabRef } = useRootTabs(active);
  const unread: Partial<Record<MobileRootTab, number>> = useUnreadNavigation().tabs;

  return (
    <View
      role="tablist"
      testID="root-tab-bar"
      style={[styles.bar, { paddingBottom: Math.max(bottom, 6) }]}
    >
      {mobileRootTabs.map((tab) => (
        <Tab
          key={tab}
          ref={tab === active ? activeTabRef : undefined}
          tab={tab}
          selected={tab === active}
          unread={unread[tab] ?? 0}
          press={press}
        />
      ))}
    </View>
  );
}

interface TabProps {
  ref?: Ref<View>;
  tab: MobileRootTab;
  selected: boolean;
  unread: number;
  press: (tab: MobileRootTab) => void;
}

/** With `memo`, a new session or room draws only the tabs again whose number changes. */
const Tab = memo(function Tab({ ref, tab, selected, unread, press }: TabProps) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { label, icon } = rootTabs[tab];
  const tint = selected && styles.selected;
  return (
    <Pressable
      ref={ref}
      role="tab"
      aria-selected={selected}
      onPress={() => press(tab)}
      testID={`root-tab-${tab}`}
      style={styles.tab}
    >
      {/* The label comes first, so that it is read out before the marks on the icon. */}
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={1.3}
        tone="secondary"
        style={[styles.label, tint]}
      >
        {t(label)}
      </Text>
      <View style={styles.icon}>
        <Icon
          name={selected ? icon : `${icon}-outline`}
          size={ICON_SIZE}
          tone="secondary"
          style={tint}
        />
        {tab === 'settings' ? <UpgradeMark /> : <UnreadMark count={unread} />}
        {tab === 'rooms' && (
          <View style={styles.approvals}>
            <RoomApprovalDot />
          </View>
        )}
      </View>
    </Pressable>
  );
});

function UnreadMark({ count }: { count: number }) {
  const styles = useStyles();
  const { t } = useTranslation();
  if (count === 0) return null;
  return (
    <View role="img" aria-label={t('root_tab_unread', { count })} style={styles.unread}>
      <UnreadCountBadge count={count} />
    </View>
  );
}

function UpgradeMark() {
  const styles = useStyles();
  return useUpgradeIsDue() ? <UpgradeDot style={styles.upgrade} /> : null;
}

const useStyles = themedStyles((colors) => ({
  bar: {
    minHeight: 52,
    flexDirection: 'row',
    paddingTop: 4,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
    backgroundColor: colors.surface,
  },
  tab: {
    flex: 1,
    minHeight: 46,
    flexDirection: 'column-reverse',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 2,
  },
  label: { fontSize: 10.5, lineHeight: 14 },
  selected: { color: colors.navigationSelected },
  // A fixed size, so that nothing moves when the icon font has been loaded.
  icon: { width: 26, height: 26, alignItems: 'center', justifyContent: 'center' },
  unread: { position: 'absolute', top: -4, left: 17, width: 40, alignItems: 'flex-start' },
  upgrade: { position: 'absolute', top: -1, right: -3 },
  approvals: { position: 'absolute', top: -1, left: -8 },
}));
