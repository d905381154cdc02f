import { useMemo } from 'react';
import { Image } from 'react-native';
import { AgentAvatar } from '@/agents/AgentAvatar';
import type { ProfileAvatar } from '@/model/account/authUser';
import { bytesToBase64 } from '@/model/text/base64';
import { avatarBorderRadius } from '@/ui/picture/avatarRules';
import type { AgentAvatarDraft } from './avatarChange';

interface Props {
  name: string;
  /** The agent's stored picture. */
  avatar?: ProfileAvatar | null;
  /** A chosen picture that is not stored yet. */
  picture?: AgentAvatarDraft | null;
}

const SIZE = 76;

export function AgentPicture({ name, avatar, picture }: Props) {
  const uri = useMemo(
    () => picture && `data:image/jpeg;base64,${bytesToBase64(picture)}`,
    [picture],
  );
  return uri ? (
    <Image source={{ uri }} style={look} />
  ) : (
    <AgentAvatar name={name} avatar={avatar} source="mediumUrl" size={SIZE} />
  );
}

const look = { width: SIZE, height: SIZE, borderRadius: avatarBorderRadius(SIZE) };
