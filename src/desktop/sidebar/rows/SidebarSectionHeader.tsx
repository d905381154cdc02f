import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { type PressableStateCallbackType, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Icon } from '@/ui/Icon';
import { UnreadCountBadge } from '@/ui/status/CountBadge';
import { spokenUnread } from '@/ui/status/countBadgeText';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { SidebarIconButton } from './SidebarIconButton';

interface Props {
  label: string;
  expanded: boolean;
  onToggle(): void;
  /** The header's parts have this id with `-toggle`, `-chevron`, `-unread` or `-action` at its end. */
  testID: string;
  action?: { label: string; onPress(): void; buttonRef?: Ref<View> };
  unreadCount?: number;
}

export function SidebarSectionHeader({ label, expanded, testID, action, ...header }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { onToggle, unreadCount = 0 } = header;
  return (
    <View style={styles.row} testID={testID}>
      <Pressable
        role="button"
        accessibilityLabel={label}
        accessibilityHint={spokenUnread(t, unreadCount)}
        aria-expanded={expanded}
        onPress={onToggle}
        style={({ hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
          styles.toggle,
          hovered && styles.highlighted,
        ]}
        testID={`${testID}-toggle`}
      >
        <Text step="desktop.sidebarSection" tone="secondary" numberOfLines={1} style={styles.label}>
          {label}
        </Text>
        <View testID={`${testID}-chevron`}>
          <Icon
            name={expanded ? 'chevron-down' : 'chevron-forward'}
            size={desktopControlMetrics.disclosureIconSize}
            tone="muted"
          />
        </View>
        {unreadCount > 0 && (
          <View style={styles.unread} testID={`${testID}-unread`}>
            <UnreadCountBadge count={unreadCount} />
          </View>
        )}
      </Pressable>
      {action && <SidebarIconButton icon="add" {...action} testID={`${testID}-action`} />}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: desktopControlMetrics.compactControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    marginTop: 8,
    marginHorizontal: 8,
  },
  toggle: {
    flex: 1,
    minWidth: 0,
    minHeight: desktopControlMetrics.compactControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 8,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
    outlineOffset: -1,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  label: { flexShrink: 1 },
  unread: { marginLeft: 'auto' },
}));
