import { type RefObject, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextInput, View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { readText } from '@/platform/clipboard';
import { mayCreateRoom } from '@/rooms/create/completeRoomCreation';
import { JOIN_NOTE_MAX_LENGTH } from '@/rooms/join/joining';
import { LONGEST_ROOM_NAME } from '@/rooms/roomLimits';
import { useAuthStore } from '@/service/sign-in/authStore';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Field } from '@/ui/input/Field';
import { Text } from '@/ui/Text';
import { useLatest } from '@/ui/useLatest';
import { EntryFooter, type StageProps } from './EntryFooter';
import { canJoin } from './roomEntry';

const useUserName = () => useAuthStore(({ user }) => user?.name.trim() ?? '');

/** Shows the name under which the person joins. */
function Identity() {
  const { t } = useTranslation();
  const name = useUserName();
  return (
    <Text step="desktop.metadata" tone="secondary">
      {t('desktop_room_entry_identity_as', { name: name || t('profile_nickname') })}
    </Text>
  );
}

interface StartingStage extends StageProps {
  /** The control that gets the focus when the stage begins. */
  start: RefObject<(TextInput & View) | null>;
}

/** Asks for the name of a new room. */
export function Creation({ state, entry, start }: StartingStage) {
  const { t } = useTranslation();
  const userName = useUserName();
  return (
    <>
      <Field
        ref={start}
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
      <Identity />
      <EntryFooter
        state={state}
        entry={entry}
        action={{
          label: t('spaces_create_action'),
          onPress: entry.create,
          disabled: !mayCreateRoom(state.name, userName),
        }}
      />
    </>
  );
}

/** Asks for a room's link. The person can also paste the whole text of an invitation. */
export function InvitationLink({ state, entry, start }: StartingStage) {
  const { t } = useTranslation();
  const change = (link: string) => entry.type({ link });
  useWholePaste(start, change);
  return (
    <>
      <Field
        ref={start}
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
        // A failure needs no message: the person has denied the app access to the clipboard.
        onPress={() => readText().then(change, () => {})}
        testID="desktop-room-invite-paste"
      />
      <EntryFooter
        state={state}
        entry={entry}
        action={{
          label: t('spaces_join_room'),
          onPress: entry.exchange,
          disabled: !state.link.trim(),
        }}
      />
    </>
  );
}

/**
 * Passes on pasted text with its line breaks. A single-line field removes them, so that an
 * invitation's link would run into the next word.
 */
function useWholePaste(field: RefObject<object | null>, onPaste: (text: string) => void): void {
  const latest = useLatest(onPaste);
  useEffect(() => {
    const input = field.current;
    if (!(input instanceof HTMLElement)) return;
    function paste(event: ClipboardEvent): void {
      const text = event.clipboardData?.getData('text') ?? '';
      if (!text.includes('\n')) return;
      event.preventDefault();
      latest()(text);
    }
    input.addEventListener('paste', paste);
    return () => input.removeEventListener('paste', paste);
  }, [field, latest]);
}

const POLICIES = {
  open: 'spaces_join_directly',
  approval: 'spaces_join_requires_approval',
  closed: 'room_invite_closed',
} as const;

/** Shows the room before the person joins. If it needs approval, the person adds a note to the request. */
export function Preview({ state, entry, start }: StartingStage) {
  const { t } = useTranslation();
  const { invited } = state;
  if (!invited) return null;
  const needsApproval = invited.joinPolicy === 'approval';
  return (
    <>
      <Text role="heading" step="desktop.pageTitle">
        {visibleName(invited.name)}
      </Text>
      {invited.description ? <Text step="desktop.body">{invited.description}</Text> : null}
      <Identity />
      <Text step="desktop.metadata" tone="secondary">
        {t(POLICIES[invited.joinPolicy])}
      </Text>
      {needsApproval && (
        <Field
          ref={start}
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
      <EntryFooter
        state={state}
        entry={entry}
        action={{
          label: t(needsApproval ? 'room_invite_apply' : 'room_invite_join'),
          onPress: entry.join,
          disabled: !canJoin(state),
          actionRef: invited.joinPolicy === 'open' ? start : undefined,
        }}
      />
    </>
  );
}
