import { type RefObject, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { type TextInput, View } from 'react-native';
import type { PlainMessageKey } from '@/i18n/keys';
import { readText } from '@/platform/clipboard';
import { JOIN_NOTE_MAX_LENGTH } from '@/rooms/join/roomJoin';
import { LONGEST_ROOM_NAME } from '@/rooms/roomLimits';
import { useAuthStore } from '@/service/authStore';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopField } from '@/ui/desktop/DesktopField';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Icon, type IconName } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/themedStyles';
import { useModel } from '@/ui/useModel';
import { desktopRoomEntryClient } from './desktopRoomEntryClient';
import {
  canJoin,
  createRoomEntry,
  type RoomEntry,
  type RoomEntryStart,
  type RoomEntryState,
} from './roomEntry';
import { useWholePaste } from './useWholePaste';

interface Props {
  initialStage: RoomEntryStart;
  /** The control that gets the focus back. */
  returnFocusRef?: RefObject<object | null>;
  onClose(): void;
  /** A room that was just created or joined. */
  onOpenRoom(roomId: string): void;
  /** The list of rooms has changed. */
  onRefresh(): void;
}

interface StageProps {
  state: RoomEntryState;
  entry: RoomEntry;
  userName: string;
}

/** Creates a room or joins one by its link. It is open for as long as it is mounted. */
export function DesktopRoomEntryModal({ initialStage, returnFocusRef, ...ports }: Props) {
  const { t } = useTranslation();
  const userId = useAuthStore(({ user }) => user?.id);
  const userName = useAuthStore(({ user }) => user?.name.trim() ?? '');
  const field = useRef<TextInput>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies(userId): another account begins afresh
  const [state, entry] = useModel(
    (latest) =>
      createRoomEntry(initialStage, desktopRoomEntryClient, {
        user: () => useAuthStore.getState().user,
        onClose: () => latest().onClose(),
        onOpenRoom: (roomId) => latest().onOpenRoom(roomId),
        onRefresh: () => latest().onRefresh(),
      }),
    [initialStage, userId],
    { inputs: ports },
  );
  const creates = [state.stage, state.failedStage].includes('create') && initialStage === 'create';
  const stage = { state, entry, userName };
  return (
    <DesktopDialog
      title={t(creates ? 'spaces_create_title' : 'spaces_join_room')}
      busy={state.busy}
      initialFocusRef={field}
      returnFocusRef={returnFocusRef}
      onClose={entry.close}
    >
      <Stage {...stage} field={field} />
    </DesktopDialog>
  );
}

function Stage({ field, ...props }: StageProps & { field: RefObject<TextInput | null> }) {
  switch (props.state.stage) {
    case 'create':
      return <Creation {...props} field={field} />;
    case 'join-link':
      return <Link {...props} field={field} />;
    case 'join-preview':
      return <Preview {...props} />;
    case 'pending':
      return <Pending {...props} />;
    case 'cancelled':
      return <Cancelled {...props} />;
    case 'failure':
      return <Failure {...props} />;
  }
}

interface FooterProps extends Pick<StageProps, 'state' | 'entry'> {
  closeLabel?: 'cancel' | 'done';
  action?: { label: string; onPress(): void; disabled?: boolean; destructive?: boolean };
}

function Footer({ state, entry, closeLabel = 'cancel', action }: FooterProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View style={styles.footer}>
      <DesktopMachineAction
        compact
        label={t(closeLabel)}
        disabled={state.busy}
        onPress={entry.close}
        testID="desktop-room-entry-cancel"
      />
      {action && (
        <DesktopMachineAction
          compact
          primary={!action.destructive}
          busy={state.busy}
          testID="desktop-room-entry-action"
          {...action}
        />
      )}
    </View>
  );
}

function Identity({ name }: { name: string }) {
  const { t } = useTranslation();
  return (
    <Text step="desktop.metadata" tone="secondary">
      {t('desktop_room_entry_identity_as', { name: name || t('profile_nickname') })}
    </Text>
  );
}

type FieldStage = StageProps & { field: RefObject<TextInput | null> };

function Creation({ state, entry, userName, field }: FieldStage) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View style={styles.stage} testID="desktop-room-entry">
      <DesktopField
        ref={field}
        label={t('spaces_create_name_label')}
        placeholder={t('spaces_create_name_placeholder')}
        maxLength={LONGEST_ROOM_NAME}
        value={state.name}
        editable={!state.busy}
        onChangeText={(name) => entry.type({ name })}
        onSubmitEditing={entry.create}
        submitBehavior="submit"
        testID="desktop-room-create-name"
      />
      <Identity name={userName} />
      <Footer
        {...{ state, entry }}
        action={{
          label: t('spaces_create_action'),
          onPress: entry.create,
          disabled: !state.name.trim() || !userName,
        }}
      />
    </View>
  );
}

function Link({ state, entry, field }: FieldStage) {
  const styles = useStyles();
  const { t } = useTranslation();
  const change = (link: string) => entry.type({ link });
  useWholePaste(field, change);
  return (
    <View style={styles.stage} testID="desktop-room-entry">
      <DesktopField
        ref={field}
        label={t('spaces_invite_input_placeholder')}
        placeholder="https://"
        autoCapitalize="none"
        autoCorrect={false}
        value={state.link}
        editable={!state.busy}
        onChangeText={change}
        onSubmitEditing={entry.exchange}
        submitBehavior="submit"
        testID="desktop-room-invite-link"
      />
      <DesktopMachineAction
        compact
        label={t('paste')}
        disabled={state.busy}
        // Whoever denies the app the clipboard knows why nothing comes.
        onPress={() => readText().then(change, () => {})}
        testID="desktop-room-invite-paste"
      />
      <Footer
        {...{ state, entry }}
        action={{
          label: t('spaces_join_room'),
          onPress: entry.exchange,
          disabled: !state.link.trim(),
        }}
      />
    </View>
  );
}

const POLICIES = {
  open: 'spaces_join_directly',
  approval: 'spaces_join_requires_approval',
  closed: 'room_invite_closed',
} as const;

function Preview({ state, entry, userName }: StageProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { invited } = state;
  if (!invited) return null;
  const applies = invited.joinPolicy === 'approval';
  return (
    <View style={styles.stage} testID="desktop-room-entry">
      <Text role="heading" step="desktop.pageTitle">
        {invited.name}
      </Text>
      {invited.description ? <Text step="desktop.body">{invited.description}</Text> : null}
      <Identity name={userName} />
      <Text step="desktop.metadata" tone="secondary">
        {t(POLICIES[invited.joinPolicy])}
      </Text>
      {applies && (
        <DesktopField
          multiline
          label={t('room_invite_message_label')}
          placeholder={t('room_invite_message_placeholder')}
          maxLength={JOIN_NOTE_MAX_LENGTH}
          value={state.note}
          editable={!state.busy}
          onChangeText={(note) => entry.type({ note })}
          testID="desktop-room-join-message"
        />
      )}
      <Footer
        {...{ state, entry }}
        action={{
          label: t(applies ? 'room_invite_apply' : 'room_invite_join'),
          onPress: entry.join,
          disabled: !canJoin(state),
        }}
      />
    </View>
  );
}

interface StatusProps {
  icon: IconName;
  failed?: boolean;
  title: PlainMessageKey;
  body?: PlainMessageKey;
}

function Status({ icon, failed, title, body }: StatusProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View role={failed ? 'alert' : 'status'} style={styles.status}>
      <Icon name={icon} size={32} tone={failed ? 'error' : 'brand'} />
      <Text role="heading" step="desktop.dialogTitle" centred>
        {t(title)}
      </Text>
      {body && (
        <Text step="desktop.body" tone="secondary" centred>
          {t(body)}
        </Text>
      )}
    </View>
  );
}

function Pending({ state, entry }: StageProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View style={styles.stage} testID="desktop-room-entry">
      <Status
        icon="time-outline"
        title="room_invite_pending_title"
        body="room_invite_pending_body"
      />
      {!state.joinRequestId && (
        <Text step="desktop.metadata" tone="secondary" centred>
          {t('desktop_room_entry_cancel_from_list')}
        </Text>
      )}
      <Footer
        {...{ state, entry }}
        closeLabel="done"
        action={
          state.joinRequestId
            ? {
                label: t('desktop_room_entry_cancel_request'),
                onPress: entry.withdraw,
                destructive: true,
              }
            : undefined
        }
      />
    </View>
  );
}

function Cancelled({ state, entry }: StageProps) {
  const styles = useStyles();
  return (
    <View style={styles.stage} testID="desktop-room-entry">
      <Status
        icon="close-circle-outline"
        title="desktop_room_entry_cancelled_title"
        body="desktop_room_entry_cancelled_body"
      />
      <Footer {...{ state, entry }} closeLabel="done" />
    </View>
  );
}

function describeFailure({ failure, failedStage }: RoomEntryState): StatusProps {
  const icon = 'alert-circle-outline';
  switch (failure) {
    case 'forbidden':
      return { icon: 'lock-closed-outline', title: 'spaces_no_permission' };
    case 'invite_unavailable':
      return {
        icon,
        title: 'room_invite_unavailable_title',
        body: 'room_invite_unavailable_body',
      };
    case 'offline':
      return { icon, title: 'spaces_load_failed', body: 'desktop_room_entry_offline' };
    default:
      return failedStage === 'create'
        ? { icon, title: 'spaces_create_failed' }
        : { icon, title: 'spaces_load_failed', body: 'room_invite_join_failed' };
  }
}

function Failure({ state, entry }: StageProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const mayRetry = state.failure === 'offline' || state.failure === 'failed';
  return (
    <View style={styles.stage} testID="desktop-room-entry">
      <Status failed {...describeFailure(state)} />
      <Footer
        {...{ state, entry }}
        action={mayRetry ? { label: t('retry'), onPress: entry.retry } : undefined}
      />
    </View>
  );
}

const useStyles = themedStyles(() => ({
  stage: { gap: 14 },
  footer: { flexDirection: 'row', justifyContent: 'flex-end', gap: 10, marginTop: 6 },
  status: { alignItems: 'center', gap: 8, paddingVertical: 16, paddingHorizontal: 24 },
}));
