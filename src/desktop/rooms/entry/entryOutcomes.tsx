import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { PlainMessageKey } from '@/i18n/keys';
import { Icon, type IconName } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { EntryFooter, type StageProps } from './EntryFooter';
import type { RoomEntryState } from './roomEntry';

interface StatusProps {
  icon: IconName;
  failed?: boolean;
  title: PlainMessageKey;
  body?: PlainMessageKey;
}

function Status({ icon, failed, title, body }: StatusProps) {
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

export function Pending({ state, entry }: StageProps) {
  const { t } = useTranslation();
  return (
    <>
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
      <EntryFooter
        state={state}
        entry={entry}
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
    </>
  );
}

export function Cancelled({ state, entry }: StageProps) {
  return (
    <>
      <Status
        icon="close-circle-outline"
        title="desktop_room_entry_cancelled_title"
        body="desktop_room_entry_cancelled_body"
      />
      <EntryFooter state={state} entry={entry} closeLabel="done" />
    </>
  );
}

export function Approved({ state, entry }: StageProps) {
  const { t } = useTranslation();
  return (
    <>
      <Status
        icon="checkmark-circle-outline"
        title="desktop_room_entry_approved_title"
        body="desktop_room_entry_approved_body"
      />
      <EntryFooter
        state={state}
        entry={entry}
        closeLabel="done"
        action={{ label: t('room_invite_open_space'), onPress: entry.openRoom }}
      />
    </>
  );
}

export function describeFailure({
  failure,
  failedStage,
}: Pick<RoomEntryState, 'failure' | 'failedStage'>): StatusProps {
  const icon = 'alert-circle-outline';
  if (failure === 'unconfirmed') return { icon, title: 'failure_unconfirmed' };
  if (failedStage === 'pending') return { icon, title: 'desktop_room_entry_cancel_failed' };
  const creates = failedStage === 'create';
  const title = creates ? 'spaces_create_failed' : 'spaces_load_failed';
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
      return { icon, title, body: 'desktop_room_entry_offline' };
    default:
      return { icon, title, body: creates ? undefined : 'room_invite_join_failed' };
  }
}

export function Failure({ state, entry }: StageProps) {
  const { t } = useTranslation();
  const { failure, failedStage } = state;
  // After a wrong link, the person can go back: the link is still in its field, and can be corrected.
  const hasWrongLink = failure === 'invite_unavailable' && failedStage === 'join-link';
  const mayRetry =
    failure === 'offline' || failure === 'unconfirmed' || failure === 'failed' || hasWrongLink;
  return (
    <>
      <Status failed {...describeFailure(state)} />
      <EntryFooter
        state={state}
        entry={entry}
        action={mayRetry ? { label: t('retry'), onPress: entry.retry } : undefined}
      />
    </>
  );
}

const styles = StyleSheet.create({
  status: { alignItems: 'center', gap: 8, paddingVertical: 16, paddingHorizontal: 24 },
});
