/*
 * Signs the browser out of one room, drawn either as a round-cornered menu row or as a single
 * icon. Both forms use the same small model: a press marks it busy, waits for the service, and
 * then either leaves the room or keeps a failure to show. The component translates that failure
 * and places it where the chosen form has room for it.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { createStore } from 'zustand/vanilla';
import { failureKeyOf } from '@/model/failure/unconfirmedChange';
import { readable } from '@/model/screen/screenModel';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Row } from '@/ui/list/Row';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';
import { createGuestRoomClient } from '@/web/room/guestRoomClient';

interface LogoutState {
  busy: boolean;
  /**
   * A translation key, not a text. Null means that there is nothing to report.
   */
  failure: 'room_browser_logout_failed' | 'failure_unconfirmed' | null;
}

/** Signs the browser out. Leaves the room only after the service has confirmed the sign-out. */
function createBrowserLogout(logOut: () => Promise<void>, leave: () => void) {
  const store = createStore<LogoutState>()(() => ({ busy: false, failure: null }));
  return {
    ...readable(store),
    async press(): Promise<void> {
      // A second press while the request runs is dropped, so that one sign-out is sent at a time.
      if (store.getState().busy) return;
      store.setState({ busy: true, failure: null });
      // The failure arrives here as a value, and an empty value means success.
      // `failure_unconfirmed` is kept apart from the plain failure so that the guest reads a
      // different text.
      const failure = await failureKeyOf(logOut(), 'room_browser_logout_failed');
      // `leave` is called while the model is still busy, so a press during that call does nothing.
      if (!failure) leave();
      store.setState({ busy: false, failure });
    },
  };
}

interface Props {
  roomId: string;
  onLoggedOut(): void;
  /**
   * `menu` draws a row with the error below it. `icon`, the default, draws a button with the error
   * in a bubble.
   */
  variant?: 'icon' | 'menu';
}

/** Scrolls to the error, which is at the end of the dialog and could be out of view. */
const bringIntoView = (line: View | null) =>
  (line as unknown as HTMLElement | null)?.scrollIntoView({ block: 'nearest' });

/** Ends this browser's access to the room. */
export function RoomBrowserLogoutButton({ roomId, onLoggedOut, variant = 'icon' }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  // `logOut` is handed over without its client. This works because it uses the variables of
  // `createGuestRoomClient` and not `this`; keep it so.
  const [{ busy, failure }, logout] = useModel(
    () => createBrowserLogout(createGuestRoomClient(roomId).logOut, onLoggedOut),
    [roomId, onLoggedOut],
  );
  const error = failure && t(failure);
  if (variant === 'menu') {
    return (
      <View>
        <Row
          destructive
          icon="log-out-outline"
          title={t('room_browser_logout')}
          busy={busy}
          onPress={logout.press}
          testID="room-logout"
        />
        {error && (
          <View ref={bringIntoView}>
            <ErrorLine centred text={error} style={styles.error} testID="room-logout-error" />
          </View>
        )}
      </View>
    );
  }
  return (
    <View>
      <AccessibleButton
        accessibilityLabel={t('room_browser_logout')}
        busy={busy}
        onPress={logout.press}
        style={styles.button}
        testID="room-logout"
      >
        {busy ? <Spinner aria-hidden /> : <Icon name="log-out-outline" tone="secondary" />}
      </AccessibleButton>
      {error && (
        <View style={styles.bubble}>
          <ErrorLine centred text={error} />
        </View>
      )}
    </View>
  );
}

/**
 * The bubble is positioned absolutely, so an error doesn't move the elements around the button. It
 * starts at the button's lower edge and lines up with its right edge: being 160 wide against 44,
 * it reaches 116 past the left edge.
 */
const useStyles = themedStyles((colors) => ({
  error: { paddingHorizontal: 16, paddingBottom: 12 },
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  bubble: {
    position: 'absolute',
    top: '100%',
    right: 0,
    width: 160,
    padding: 10,
    borderRadius: 12,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.bg,
    boxShadow: '0px 4px 16px rgba(0, 0, 0, 0.16)',
  },
}));
