/*
 * Shows a row with the number of signed-in devices, which unfolds into one row per device. The
 * state comes from two places: the `list` model knows whether the card is unfolded, whether its
 * last load failed and which devices are being signed out, while the shared device store holds the
 * devices themselves. Presses go back to the model, which loads or revokes and updates its state
 * or the store, and the card is then drawn again from both.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { ProfileDevice } from '@/model/account/profileDevice';
import { confirm } from '@/platform/dialogs';
import { useProfileDevicesStore } from '@/storage/documents/profileDevices';
import { Button } from '@/ui/input/Button';
import { Row } from '@/ui/list/Row';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { nameFirst } from '@/ui/text/nameFirst';
import { metrics, rowTextStart } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useRelativeTime } from '@/ui/time/useRelativeTime';
import { useModelState } from '@/ui/useModel';
import { displayDeviceName, platformIconName } from './deviceDisplay';
import type { DeviceList } from './deviceList';

/** Rows for a `Section`: the number of signed-in devices and, unfolded, each of them. */
export function ProfileDevicesCard({ userId, list }: { userId: string; list: DeviceList }) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { open, failed, revoking } = useModelState(list);
  // The store may hold the devices of another account. The initial state is used then, so that the
  // devices of one account are not shown to another. Both branches return an object that already
  // exists, because a new one from each call would count as a change.
  const { devices, loaded, refreshing } = useProfileDevicesStore((store) =>
    store.userId === userId ? store : useProfileDevicesStore.getInitialState(),
  );

  async function confirmRevoke(device: ProfileDevice) {
    const confirmed = await confirm({
      title: t('device_revoke_confirm'),
      message: nameFirst(displayDeviceName(device, t), t('device_revoke_confirm_desc')),
      cancelLabel: t('cancel'),
      confirmLabel: t('confirm'),
      destructive: true,
    });
    // `revoke` catches its own failures and reports them, so nothing has to be caught here.
    if (confirmed) await list.revoke(device.id);
  }

  function body() {
    // This check must come before the next one: during a first load `loaded` is still false, and
    // the error would be shown instead. If devices are already loaded, a refresh does not replace
    // them with the spinner.
    if (refreshing && !loaded) return <Spinner style={styles.spinner} />;
    // Other parts of the app load the devices too. If their request fails, `failed` stays false here, but
    // `loaded` is false as well.
    if (failed || !loaded) {
      return (
        <View style={styles.note}>
          <ErrorLine text={t('account_security_load_failed')} style={styles.words} />
          <Button pill label={t('retry')} onPress={list.refresh} style={styles.retry} />
        </View>
      );
    }
    // The devices are loaded at this point, so an empty array means that there are none, not that
    // they are unknown.
    if (devices.length === 0) {
      return (
        <View style={styles.note}>
          <Text step="secondary" tone="secondary">
            {t('devices_empty_hint')}
          </Text>
        </View>
      );
    }
    // `revoking` holds ids, so several devices can be busy at the same time, each with its own
    // button.
    return devices.map((device) => (
      <DeviceRow
        key={device.id}
        device={device}
        revoking={revoking.includes(device.id)}
        onRevoke={() => confirmRevoke(device)}
      />
    ));
  }

  // The count is left out until the devices are loaded, so that the row does not claim 0 devices.
  return (
    <>
      <Row
        icon="phone-portrait-outline"
        title={t('devices_title')}
        value={loaded ? t('devices_count', { count: devices.length }) : undefined}
        expanded={open}
        onPress={list.toggle}
        testID="settings-devices"
      />
      {open && <View style={styles.list}>{body()}</View>}
    </>
  );
}

/**
 * The current device has a mark where the others have the button, so it cannot be signed out from
 * this list.
 */
function DeviceRow(props: { device: ProfileDevice; revoking: boolean; onRevoke(): void }) {
  const { device } = props;
  const { t } = useTranslation();
  const styles = useStyles();
  const relativeTime = useRelativeTime();
  return (
    <Row
      icon={platformIconName(device.platform)}
      title={displayDeviceName(device, t)}
      titleLines={1}
      detail={relativeTime(device.lastActiveAt)}
      mark={
        device.current && (
          <Text step="metadata" tone="success" style={styles.current}>
            {t('device_current')}
          </Text>
        )
      }
      trailing={
        !device.current && (
          <Button
            pill
            tone="destructive"
            label={t('device_revoke')}
            busy={props.revoking}
            onPress={props.onRevoke}
            style={styles.revoke}
          />
        )
      }
      style={styles.device}
      testID="device-row"
    />
  );
}

const useStyles = themedStyles((colors, isDark) => ({
  list: { backgroundColor: colors.surfaceHover },
  spinner: { minHeight: 56 },
  note: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingVertical: 10,
    paddingLeft: rowTextStart,
    paddingRight: metrics.row.inset,
  },
  words: { flex: 1 },
  retry: { paddingHorizontal: 14 },
  device: { minHeight: 60, paddingVertical: 6, paddingRight: 8 },
  current: {
    flexShrink: 0,
    paddingHorizontal: 6,
    borderRadius: 6,
    overflow: 'hidden',
    backgroundColor: isDark ? '#052e16' : '#dcfce7',
  },
  revoke: { minHeight: 48, paddingHorizontal: 8 },
}));
