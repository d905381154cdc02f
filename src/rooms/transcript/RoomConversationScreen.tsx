/*
 * Joins the parts of an open room: the model from `useRoomConversationModel`, the message list,
 * the composer, the profile sheet and the attachment viewer. The list reports through
 * `setFollowing` whether it is at its newest end, and that value goes back into the model on the
 * next render. Presses in a row go through `actions`, which reach the composer by its ref or set
 * the state that opens the sheet or the viewer. Until there is a room to show, `RoomLoadState`
 * takes the place of all this.
 */
import { useIsFocused } from 'expo-router';
import { useMemo, useRef, useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import type { RoomMember } from '@/model/room/room';
import {
  type OpenedAttachment,
  RoomAttachmentViewer,
} from '@/rooms/attachments/RoomAttachmentViewer';
import { RoomComposer } from '@/rooms/composer/RoomComposer';
import type { RoomComposerHandle } from '@/rooms/composer/useRoomComposer';
import { useRoomConversationModel } from '@/rooms/conversation/useRoomConversationModel';
import { RoomMemberProfileSheet } from '@/rooms/members/RoomMemberProfileSheet';
import { useRoomOnShow } from '@/rooms/useRoomOnShow';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useAppIsActive } from '@/sync/relay/status/useAppIsActive';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { RoomLoadState } from './RoomLoadState';
import { RoomMessageList } from './RoomMessageList';
import type { RoomMessageActions } from './RoomMessageRow';
import { RoomOfflineBanner } from './RoomOfflineBanner';
import type { RoomTimelineHandle } from './timeline/RoomTimeline';

interface RoomConversationScreenProps {
  roomId: string;
  /** Whether the conversation is visible in the page or screen around it. */
  readActive?: boolean;
}

/** The group conversation of a room. The page around it draws the header. */
export function RoomConversationScreen(props: RoomConversationScreenProps) {
  const userId = useAuthStore(({ user }) => user?.id);
  // The key ties the local state to one account and one room. If either changes, React mounts a
  // new `Conversation`, so an open profile, an open attachment or `following` can't carry over.
  return <Conversation key={`${userId} ${props.roomId}`} {...props} userId={userId} />;
}

function Conversation(props: RoomConversationScreenProps & { userId: string | undefined }) {
  const { roomId, readActive = true, userId } = props;
  const appIsActive = useAppIsActive();
  // `useIsFocused` must stay first: behind `&&` it would be skipped whenever the value before it
  // is false, and React needs the same hooks on each render.
  const active = useIsFocused() && appIsActive && readActive;
  useRoomOnShow(userId ?? '', roomId, active);
  const offline = useNetworkStatus() === 'offline';
  const list = useRef<RoomTimelineHandle>(null);
  const composer = useRef<RoomComposerHandle>(null);
  const [profile, setProfile] = useState<RoomMember | null>(null);
  const [opened, setOpened] = useState<OpenedAttachment | null>(null);
  // Whether the list is at its newest end. While the person reads older messages, new ones don't
  // count as read.
  const [following, setFollowing] = useState(true);
  const [held, conversation] = useRoomConversationModel({
    roomId,
    active,
    following,
  });
  // The object stays the same between renders, so that memoized rows can skip theirs. The empty
  // dependency list works because state setters never change and `composer.current` is read at the
  // moment of the press.
  const actions = useMemo(
    (): RoomMessageActions => ({
      onMention: (member) => composer.current?.mention(member),
      onOpenProfile: setProfile,
      onOpenAttachment(attachment) {
        Keyboard.dismiss();
        setOpened(attachment);
      },
      onPressMessage: () => Keyboard.dismiss(),
    }),
    [],
  );

  const { state, room, members } = held;
  // A ready state without a room is handled like one that isn't ready. Hooks must stay above this
  // return, as it is taken on some renders and not on others.
  if (state !== 'ready' || !room) {
    return <RoomLoadState roomId={roomId} state={state} retry={conversation.loadInitial} />;
  }
  // A failure counts only while there is still something older to load. In the list's `older`
  // prop, loading wins over failed.
  const olderFailed = held.hasOlder && held.olderLoadFailed;
  return (
    <View style={styles.screen} testID="room-conversation">
      {offline && <RoomOfflineBanner accountId={userId ?? ''} roomId={roomId} />}
      <RoomMessageList
        ref={list}
        messages={held.messages}
        members={members}
        currentUserId={userId}
        older={held.loadingOlder ? 'loading' : olderFailed ? 'failed' : 'idle'}
        loadOlder={conversation.loadOlderMessages}
        active={active}
        hasCaughtUp={held.hasCaughtUp}
        onFollowing={setFollowing}
        actions={actions}
      />
      <RoomComposer
        ref={composer}
        room={room}
        membership={held.membership}
        members={members}
        offline={offline}
        isOpen={readActive}
        isShown={readActive && !profile && !opened}
        conversation={conversation}
        onShowLatest={(how) => list.current?.toLatest(how)}
      />
      <RoomMemberProfileSheet
        member={profile}
        members={members}
        roomId={roomId}
        currentUserId={userId}
        onClose={() => setProfile(null)}
      />
      {opened && (
        <RoomAttachmentViewer roomId={roomId} opened={opened} onClose={() => setOpened(null)} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
