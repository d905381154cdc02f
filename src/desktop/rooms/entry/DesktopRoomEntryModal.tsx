import { type RefObject, useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInput, View } from 'react-native';
import { moveFromDialog } from '@/chat/composer/field/pageConversations';
import { useAuthStore } from '@/service/sign-in/authStore';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { tell } from '@/ui/status/tell';
import { useModel } from '@/ui/useModel';
import { desktopRoomEntryClient } from './desktopRoomEntryClient';
import { Creation, InvitationLink, Preview } from './entryForms';
import { Approved, Cancelled, describeFailure, Failure, Pending } from './entryOutcomes';
import { createRoomEntry, hasUnsentText, type RoomEntryStart } from './roomEntry';

interface Props {
  initialStage: RoomEntryStart;
  /** The control that gets the focus when the dialog closes. */
  returnFocusRef?: RefObject<object | null>;
  onClose(): void;
  /** Called with the room that was just created or joined. */
  onOpenRoom(roomId: string): void;
  /** Called when the list of rooms has changed. */
  onRefresh(): void;
}

const STAGES = {
  create: Creation,
  'join-link': InvitationLink,
  'join-preview': Preview,
  pending: Pending,
  cancelled: Cancelled,
  approved: Approved,
  failure: Failure,
};

/**
 * A dialog that creates a room, or joins one by its link. The dialog is open as long as this component is
 * mounted.
 */
export function DesktopRoomEntryModal({ initialStage, returnFocusRef, ...ports }: Props) {
  const { t } = useTranslation();
  const userId = useAuthStore(({ user }) => user?.id);
  const title = initialStage === 'create' ? 'spaces_create_title' : 'spaces_join_room';
  // biome-ignore lint/correctness/useExhaustiveDependencies(userId): another account gets an empty form
  const [state, entry] = useModel(
    (latest) =>
      createRoomEntry(initialStage, desktopRoomEntryClient, {
        user: () => useAuthStore.getState().user,
        // With `flushSync`, the dialog is closed before the new room opens. An open dialog would ask whether to
        // discard the typed text.
        onClose: () => flushSync(latest().onClose),
        onOpenRoom(roomId) {
          moveFromDialog();
          latest().onOpenRoom(roomId);
        },
        onRefresh: () => latest().onRefresh(),
        tellFailure(failed) {
          const { title: what, body } = describeFailure(failed);
          tell(body ?? what, title);
        },
      }),
    [initialStage, userId, title],
    { inputs: ports },
  );
  const { stage } = state;
  const Stage = STAGES[stage];
  /** Gets the focus when a stage begins: the stage's field, or else its main button. */
  const start = useRef<TextInput & View>(null);

  // Moves the focus into the new stage, because the control that had the focus has disappeared. A stage that only tells an
  // outcome has no `start`: the person may still be typing, and a space would press a focused button.
  const shown = useRef(stage);
  useEffect(() => {
    if (shown.current !== stage) start.current?.focus();
    shown.current = stage;
  }, [stage]);

  return (
    <DesktopDialog
      title={t(title)}
      busy={state.busy}
      isChanged={hasUnsentText(state)}
      initialFocusRef={start}
      returnFocusRef={returnFocusRef}
      onClose={entry.close}
    >
      <View style={styles.content} testID="desktop-room-entry">
        <Stage state={state} entry={entry} start={start} />
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({ content: { gap: 14 } });
