/*
 * Shows an invitation to a room and lets the person join or apply. The route's parameters identify
 * the invitation, `createRoomJoin` holds its progress, and `view.step` selects what the screen
 * shows. The form sends notes and the join back to the model, whose next step replaces the form or
 * leaves it there with a failure.
 */
import { Redirect } from 'expo-router';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { Keyboard } from 'react-native';
import * as read from '@/model/read/fields';
import type { InvitedRoom } from '@/model/room/roomInvitation';
import { visibleName } from '@/model/text/visibleText';
import { roomWorkspaceHref } from '@/rooms/roomNavigation';
import { useAuthStore } from '@/service/sign-in/authStore';
import { roomInvitationClient } from '@/sync/account/clients/roomInvitationClient';
import { focusTestId } from '@/ui/desktop/focusTestId';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useDiscardQuestion } from '@/ui/frame/useDiscardQuestion';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { Button } from '@/ui/input/Button';
import { hasKeyboard } from '@/ui/input/keyboard';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { InvitationBody } from '@/ui/status/InvitationBody';
import { LoadState } from '@/ui/status/LoadState';
import { Notice } from '@/ui/status/Notice';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { useModel } from '@/ui/useModel';
import { JoinNoteField } from './JoinNoteField';
import { mayJoin } from './joining';
import { createRoomJoin, type RoomJoinState } from './roomJoin';

/**
 * The screen of an invitation. After the person has joined, the room replaces this screen, so
 * "back" doesn't return here.
 */
export function NativeRoomInviteScreen() {
  const { t } = useTranslation();
  // The spaces page is the fallback, for instance when a link opened this screen and there is
  // nothing to go back to.
  const goBack = useGoBack('/(main)/spaces');
  const params = useRouteParams();
  const roomId = read.text(params.roomId) ?? '';
  // The token can arrive under either parameter name. "invite" wins if both are present, and an
  // empty string stands for neither.
  const token = read.text(params.invite) ?? read.text(params.token) ?? '';
  const accountId = useAuthStore((state) => state.user?.id);
  // biome-ignore lint/correctness/useExhaustiveDependencies(accountId): reloads for another account
  const [state, model] = useModel(
    () => createRoomJoin({ roomId, token }, roomInvitationClient),
    [roomId, token, accountId],
  );
  const { view, note } = state;
  // Asks only while a typed note could be lost. Once the step is "joined", the redirect must leave
  // without a question.
  useDiscardQuestion(view.step === 'form' && !!note.trim());

  // The last branch takes each step not named before it. That includes "joined", so the loading
  // state stays visible while the redirect opens the room.
  return (
    <Screen
      scrolls
      scrollProps={{ keyboardDismissMode: 'on-drag' }}
      header={<AppPageHeader title={t('spaces_join_room')} onBack={goBack} />}
      testID="room-join-screen"
    >
      {view.step === 'form' ? (
        <JoinForm {...state} room={view.room} onChangeNote={model.setNote} onJoin={model.join} />
      ) : view.step === 'pending' ? (
        <Notice
          role="status"
          icon="time-outline"
          iconTone="brand"
          title={t('room_invite_pending_title')}
          text={t('room_invite_pending_body')}
        />
      ) : view.step === 'unavailable' ? (
        <LoadState
          state="failed"
          icon="unlink-outline"
          title={t('room_invite_unavailable_title')}
          text={t('room_invite_unavailable_body')}
        />
      ) : view.step === 'unanswered' ? (
        <LoadState state="offline" text={t('spaces_manage_action_failed')} onRetry={model.load} />
      ) : (
        <LoadState state="loading" />
      )}
      {view.step === 'joined' && <Redirect href={roomWorkspaceHref(view.roomId)} />}
    </Screen>
  );
}

/**
 * `room` is passed separately because `view` has it in the "form" step. The parent has checked the
 * step, so the form needn't.
 */
interface FormProps extends RoomJoinState {
  room: InvitedRoom;
  onChangeNote(note: string): void;
  onJoin(): void;
}

function JoinForm({ room, note, joining, failure, onChangeNote, onJoin }: FormProps) {
  const { t } = useTranslation();
  const needsApproval = room.joinPolicy === 'approval';
  // Runs once, when the form appears. The note field exists only if approval is needed, which is
  // why the button is named as the second target. The returned value serves as the effect's
  // cleanup.
  useEffect(
    () => (hasKeyboard ? focusTestId('room-join-note', 'room-join-submit') : undefined),
    [],
  );
  // After a failure the button says "retry" whatever the policy. It stays disabled while joining
  // and as long as `mayJoin` rejects the room and note.
  return (
    <InvitationBody icon="people">
      <Text role="heading" step="largeTitle" centred maxFontSizeMultiplier={1.3}>
        {visibleName(room.name)}
      </Text>
      {needsApproval && (
        <JoinNoteField
          value={note}
          onChangeText={onChangeNote}
          disabled={joining}
          testID="room-join-note"
        />
      )}
      <ErrorLine centred text={failure && t(failure)} />
      <Button
        label={t(failure ? 'retry' : needsApproval ? 'room_invite_apply' : 'room_invite_join')}
        busy={joining}
        disabled={joining || !mayJoin(room, note)}
        disabledOpacity={0.4}
        onPress={() => {
          // The keyboard would otherwise stay open over the result.
          Keyboard.dismiss();
          onJoin();
        }}
        testID="room-join-submit"
        style={metrics.button.centred}
      />
    </InvitationBody>
  );
}
