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
  /** Set this to true to open the agent's settings. `onClose` must set it to false again. */
  visible: boolean;
  onClose(): void;
  /** True while the members are loading. The settings open afterwards. */
  loading?: boolean;
}

/** Draws nothing. Opens the settings of the user's agent each time `visible` becomes true. */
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
