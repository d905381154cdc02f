import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import type { RoomMember } from '@/model/room/room';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useLatest } from '@/ui/useLatest';
import { roomAgentSettingsHref } from './roomAgentScope';

interface Props {
  roomId: string;
  members: readonly RoomMember[];
  agentIdentityId?: string | null;
  /** Set to ask for the agent's settings; `onClose` clears it. */
  visible: boolean;
  onClose(): void;
  /** The members are not known yet, so the request waits. */
  loading?: boolean;
}

/** Shows nothing: it leads to the settings of the user's agent in a room, once for each request. */
export function RoomAgentParticipationEntry(props: Props) {
  const router = useRouter();
  const latest = useLatest({ ...props, router });
  const isDue = props.visible && !props.loading;
  useEffect(() => {
    if (!isDue) return;
    const { roomId, members, agentIdentityId, onClose, router } = latest();
    const userId = useAuthStore.getState().user?.id;
    onClose();
    router.navigate(roomAgentSettingsHref(roomId, members, userId, agentIdentityId));
  }, [isDue, latest]);
  return null;
}
