/*
 * Lists the devices on which an account is signed in, and lets a person sign out another device or
 * this browser. The outer component decides whether the page applies at all, and hands over to
 * Devices once there is a user. Devices takes its list, errors and notices from the
 * createSignedInDevices model, whose revoke asks for confirmation through the callback given here.
 * Signing out this browser takes a separate path: a question, then endSignIn, then the store's
 * logout.
 */
import { Redirect } from 'expo-router';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { i18n } from '@/i18n/setup';
import type { ProfileDevice } from '@/model/account/profileDevice';
import { confirm } from '@/platform/dialogs';
import { surface } from '@/platform/surface';
import { useAuthStore } from '@/service/sign-in/authStore';
import { endSignIn } from '@/service/sign-in/endSignIn';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { displayDeviceName } from '@/settings/devices/deviceDisplay';
import {
  createSignedInDevices,
  type DevicesClient,
} from '@/sign-in/account-security/signedInDevices';
import { RetryableError } from '@/sign-in/authorization/RetryableError';
import { SignInPage } from '@/sign-in/SignInPage';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';
import { Button } from '@/ui/input/Button';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { nameFirst } from '@/ui/text/nameFirst';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useRelativeTime } from '@/ui/time/useRelativeTime';
import { useModel } from '@/ui/useModel';

interface Props {
  accountClient: DevicesClient;
  /** Shown below the devices. */
  links?: ReactNode;
}

/** The account's signed-in devices, as a page for browsers. The app shows them in its settings. */
export function AccountSecurityPage(props: Props) {
  const user = useAuthStore((state) => state.user);
  // Checked before the user, so that outside a browser a signed-out person is sent to the profile
  // too, not to the login address below.
  if (surface !== 'browser') return <RedirectToMain href="/(main)/profile" />;
  // The redirect parameter names this page as the place to return to after signing in.
  if (!user) return <Redirect href="/(auth)/login?redirect=/account-security" />;
  // The key remounts the list when the account changes, so that devices, errors and notices of the
  // previous account don't stay on screen under the new name.
  return <Devices key={user.id} {...props} accountName={user.name} />;
}

/**
 * Asks before any sign-out, of another device or of this browser. It stands outside the components
 * and so can't use the hook; the button labels are read from i18n when the question opens.
 */
const ask = (title: string, name: string, text?: string) =>
  confirm({
    title,
    message: nameFirst(name, text),
    confirmLabel: i18n.t('device_revoke'),
    cancelLabel: i18n.t('cancel'),
    destructive: true,
  });

function Devices({ accountClient, links, accountName }: Props & { accountName: string }) {
  const { t } = useTranslation();
  // The confirmation texts are made with t, so t is a dependency beside the client. Of the errors,
  // a failed load gets a retry button, whereas a failed revoke is shown as plain text and can be
  // repeated from its row.
  const [{ devices, loading, revokingId, error, notice }, list] = useModel(
    () =>
      createSignedInDevices(accountClient, (device) =>
        ask(
          t('device_revoke_confirm'),
          displayDeviceName(device, t),
          t('device_revoke_confirm_desc'),
        ),
      ),
    [accountClient, t],
  );

  const signOut = async () => {
    // Another tab may sign in somebody else meanwhile, who must stay signed in.
    const isSameAccount = whileSameAccount();
    // The question may stay open for long, hence the account check after it. Declining ends here
    // with nothing changed.
    if (!(await ask(t('account_security_logout_confirm'), accountName))) return;
    // Must come before logout and gets the devices as currently listed, which may be none if
    // loading hasn't finished.
    if (isSameAccount()) await endSignIn(devices);
    // Checked again because endSignIn waits as well, and the account may change during that time.
    if (isSameAccount()) await useAuthStore.getState().logout();
  };

  return (
    <SignInPage
      title={t('devices_title')}
      subtitle={accountName}
      footer={<Button tone="plain" label={t('logout')} onPress={signOut} />}
    >
      <View role="list">
        {devices.map((device) => (
          <DeviceRow
            key={device.id}
            device={device}
            revokingId={revokingId}
            onRevoke={() => list.revoke(device)}
          />
        ))}
      </View>
      {loading && <Spinner />}
      {error === 'account_security_load_failed' ? (
        <RetryableError text={t(error)} onRetry={list.load} />
      ) : (
        <ErrorLine text={error && t(error)} />
      )}
      {notice && (
        <Text role="status" step="secondary" tone="success">
          {t(notice)}
        </Text>
      )}
      {links}
    </SignInPage>
  );
}

/**
 * Shows either the mark of the current device or a button to sign the device out, so this browser
 * can't be revoked from its own row. With revokingId "laptop", the laptop's button is busy and
 * those of the other rows are disabled too, as the model runs one revoke at a time.
 */
function DeviceRow(props: { device: ProfileDevice; revokingId: string | null; onRevoke(): void }) {
  const { device, revokingId } = props;
  const { t } = useTranslation();
  const styles = useStyles();
  const relativeTime = useRelativeTime();
  return (
    <View role="listitem" style={styles.row}>
      <View style={styles.names}>
        <Text numberOfLines={1}>{displayDeviceName(device, t)}</Text>
        <Text step="metadata" tone="muted">
          {relativeTime(device.lastActiveAt)}
        </Text>
      </View>
      {device.current ? (
        <Text step="compactAction" tone="success">
          {t('device_current')}
        </Text>
      ) : (
        <Button
          pill
          tone="secondary"
          label={t('device_revoke')}
          busy={revokingId === device.id}
          disabled={revokingId !== null}
          onPress={props.onRevoke}
        />
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: 72,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    borderBottomWidth: 1,
    borderColor: colors.border,
  },
  names: { flex: 1, gap: 2 },
}));
