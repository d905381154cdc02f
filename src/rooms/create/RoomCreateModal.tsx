/*
 * Shows the dialog for creating a room and binds it to a form model, which holds the entered
 * texts, the submitting state and the last error. Edits and submits go to the model, and its state
 * decides what is shown, including the nickname field when a nickname is needed. The outcome
 * leaves through `onCreated`, or through a failure key that is translated here.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RoomListItem } from '@/model/room/room';
import { LONGEST_ROOM_NAME } from '@/rooms/roomLimits';
import { Field } from '@/ui/input/Field';
import { FieldDialog } from '@/ui/modal/FieldDialog';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { tell } from '@/ui/status/tell';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { accountRoomCreationCalls } from './accountRoomCreationCalls';
import { mayCreateRoom } from './completeRoomCreation';
import { createRoomCreation } from './roomCreation';

/**
 * Used both for the message passed to `tell` and for the error line in the dialog, so a new
 * failure reason needs a text here.
 */
const FAILURE_TEXTS = {
  nickname_required: 'room_invite_name_required',
  profile_update_failed: 'profile_nickname_save_failed',
  room_create_failed: 'spaces_create_failed',
  failure_unconfirmed: 'failure_unconfirmed',
} as const;

interface Props {
  /**
   * Serves only as the cancel handler. Nothing here calls it after a success, so the parent has to
   * unmount the dialog then.
   */
  onClose(): void;
  /** Called when the room has been created, even if the dialog was closed meanwhile. */
  onCreated(room: RoomListItem, isOpen: boolean): void;
}

/** The dialog that asks for the name of a new room. It is open while mounted. */
export function RoomCreateModal({ onClose, onCreated }: Props) {
  const { t } = useTranslation();
  // The factory captures `onCreated`, which is why it is listed as a dependency. Any further prop
  // captured here belongs in that list too.
  const [state, form] = useModel(
    () =>
      createRoomCreation(accountRoomCreationCalls, onCreated, (failure) =>
        tell(FAILURE_TEXTS[failure], 'spaces_create_title'),
      ),
    [onCreated],
  );
  // The confirm button needs a name and a nickname that are not blank after trimming, even while
  // the nickname field is hidden. A name of "Team" with a nickname of " " keeps it disabled.
  return (
    <FieldDialog
      visible
      title={t('spaces_create_title')}
      value={state.name}
      onChangeText={form.setName}
      field={{
        label: t('spaces_create_name_label'),
        hidesLabel: false,
        placeholder: t('spaces_create_name_placeholder'),
        maxLength: LONGEST_ROOM_NAME,
        selectTextOnFocus: false,
        onSubmitEditing: form.submit,
      }}
      confirmLabel={t('spaces_create_action')}
      busy={state.submitting}
      confirmDisabled={state.submitting || !mayCreateRoom(state.name, state.nickname)}
      disabledOpacity={0.45}
      onConfirm={form.submit}
      onCancel={onClose}
      testID="room-create"
    >
      {state.nicknameRequired && (
        <View style={styles.nickname}>
          <Field
            label={t('profile_nickname')}
            placeholder={t('profile_nickname_placeholder')}
            value={state.nickname}
            onChangeText={form.setNickname}
            editable={!state.submitting}
            maxLength={40}
            returnKeyType="done"
            submitBehavior="submit"
            onSubmitEditing={form.submit}
            style={styles.field}
            testID="room-create-nickname"
          />
          <Text step="metadata" tone="muted">
            {t('room_invite_name_hint')}
          </Text>
        </View>
      )}
      <ErrorLine text={state.error && t(FAILURE_TEXTS[state.error])} />
    </FieldDialog>
  );
}

const styles = StyleSheet.create({
  nickname: { gap: 8 },
  field: { minHeight: 48, borderRadius: 12 },
});
