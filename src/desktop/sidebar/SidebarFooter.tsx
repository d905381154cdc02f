import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, StyleSheet, View } from 'react-native';
import { DesktopSidebarUpdateButton } from '@/desktop/update/DesktopSidebarUpdateButton';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { useListAnswer } from '@/model/account/listAnswers';
import type { Machine } from '@/model/machine/machine';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Icon } from '@/ui/Icon';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { getDesktopMachineSummary, getDesktopMachineSummaryTone } from './machineSummary';

const TONES = {
  complete: 'success',
  partial: 'warning',
  offline: 'error',
  inactive: 'secondary',
} as const;

const hoverable =
  <Style,>(base: Style, highlighted: Style) =>
  ({ hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
    base,
    hovered && highlighted,
  ];

export function SidebarFooter({ machines }: { machines: readonly Machine[] }) {
  const styles = useStyles();
  const router = useDesktopNavigationRouter();
  return (
    <View style={styles.footer}>
      <AccountButton />
      <MachineButton machines={machines} />
      <DesktopSidebarUpdateButton
        onOpenUpdates={() =>
          router.navigate({ pathname: '/(main)/profile', params: { category: 'version' } })
        }
      />
    </View>
  );
}

function AccountButton() {
  const styles = useStyles();
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const user = useAuthStore((state) => state.user);
  const name = user?.name.trim() || t('settings_account');
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${name}, ${t('settings')}`}
      onPress={() => router.navigate('/(main)/profile')}
      style={hoverable([styles.button, styles.account], [styles.highlighted])}
      testID="sidebar-open-settings"
    >
      {user?.avatar?.smallUrl ? (
        <RoomIdentityAvatar name={name} avatar={user.avatar} size={25} />
      ) : (
        <View style={styles.person}>
          <Icon name="person" size={14} tone="secondary" />
        </View>
      )}
      <Text step="desktop.sidebarItem" numberOfLines={1} style={styles.name}>
        {name}
      </Text>
    </Pressable>
  );
}

function MachineButton({ machines }: { machines: readonly Machine[] }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const [isHovered, setIsHovered] = useState(false);
  const summary = getDesktopMachineSummary(machines);
  const isUnlisted = useListAnswer('machines') !== 'answered' && machines.length === 0;
  // Without a connection, nobody knows which machines are online, so no number is shown.
  const isUnknown = useAppConnectivityStatus() === 'disconnected' || isUnlisted;
  const state = isUnknown ? 'inactive' : getDesktopMachineSummaryTone(summary);
  const isOffline = state === 'offline';
  const numbers = { total: summary.total, online: summary.online };
  return (
    <View>
      {isOffline && isHovered && (
        <View style={styles.tooltip}>
          <Text step="desktop.metadata" style={styles.tooltipText}>
            {t('desktop_machine_offline_tooltip')}
          </Text>
        </View>
      )}
      <Pressable
        role="button"
        accessibilityLabel={
          isUnknown
            ? t('machines')
            : isOffline
              ? t('desktop_machine_offline_tooltip')
              : t(
                  summary.total === 1 ? 'desktop_machine_summary_one' : 'desktop_machine_summary',
                  numbers,
                )
        }
        onPress={() =>
          router.navigate({ pathname: '/(main)/profile', params: { category: 'machines' } })
        }
        onHoverIn={() => setIsHovered(true)}
        onHoverOut={() => setIsHovered(false)}
        style={hoverable([styles.button, styles.machines], [styles.highlighted])}
        testID="sidebar-open-machine-settings"
      >
        <Icon
          name="desktop-outline"
          size={desktopControlMetrics.disclosureIconSize}
          tone={isOffline ? 'error' : 'secondary'}
        />
        {!isUnknown && (
          <Text step="desktop.metadata" tone={TONES[state]} numberOfLines={1}>
            {isOffline
              ? t('desktop_machine_offline_compact')
              : t('desktop_machine_summary_compact', numbers)}
          </Text>
        )}
      </Pressable>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  footer: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 4,
    padding: 8,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.groupedSeparator,
  },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 6,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
    outlineOffset: -1,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  account: {
    flex: 1,
    minWidth: 100,
    minHeight: desktopControlMetrics.standardControlHeight,
    gap: 8,
  },
  machines: { minHeight: desktopControlMetrics.compactControlHeight, gap: 5 },
  name: { flex: 1 },
  person: {
    width: 25,
    height: 25,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 5,
    backgroundColor: colors.selectionBackground,
  },
  // Extends from the button's right edge to the left, so that a narrow sidebar does not cut it off.
  tooltip: {
    position: 'absolute',
    right: 0,
    bottom: '100%',
    width: 200,
    marginBottom: 4,
    paddingHorizontal: 8,
    paddingVertical: 5,
    borderRadius: desktopControlMetrics.radiusSmall,
    backgroundColor: colors.text,
    pointerEvents: 'none',
  },
  tooltipText: { color: colors.surface },
}));
