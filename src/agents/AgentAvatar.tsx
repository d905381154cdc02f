import { useAuthStore } from '@/service/sign-in/authStore';
import { RoomIdentityAvatar, type RoomIdentityAvatarProps } from '@/ui/picture/Avatar';

type Props = Pick<RoomIdentityAvatarProps, 'name' | 'avatar' | 'size' | 'source' | 'offline'>;

/** One of the account's own agents. Without a picture it wears that of whoever is signed in. */
export function AgentAvatar(props: Props) {
  const owner = useAuthStore((state) => state.user);
  return (
    <RoomIdentityAvatar agent ownerName={owner?.name} ownerAvatar={owner?.avatar} {...props} />
  );
}
