import { useAuthStore } from '@/service/sign-in/authStore';
import { RoomIdentityAvatar, type RoomIdentityAvatarProps } from '@/ui/picture/Avatar';

type Props = Pick<RoomIdentityAvatarProps, 'name' | 'avatar' | 'size' | 'source' | 'offline'>;

/** The picture of one of the account's own agents. An agent without one shows its owner's picture. */
export function AgentAvatar(props: Props) {
  const owner = useAuthStore((state) => state.user);
  return (
    <RoomIdentityAvatar agent ownerName={owner?.name} ownerAvatar={owner?.avatar} {...props} />
  );
}
