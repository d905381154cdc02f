import { useState } from 'react';
import { Image, StyleSheet, Text, View } from 'react-native';
import type { ProfileAvatar } from '@/model/account/authUser';
import { getApiBaseUrl } from '@/service/http/httpClient';
import {
  type AvatarVariant,
  avatarBorderRadius,
  avatarInitial,
  resolveProfileAvatarUrl,
  stableAvatarColor,
} from './avatarRules';

type PictureSource = 'smallUrl' | 'mediumUrl';

export interface RoomIdentityAvatarProps {
  name: string;
  avatar?: ProfileAvatar | null;
  /** Set for an agent. An agent without a picture shows the picture or the initial of its owner. */
  agent?: boolean;
  ownerAvatar?: ProfileAvatar | null;
  ownerName?: string | null;
  /** Decides the colour behind the initial. By default, the name that the initial comes from decides this. */
  colorKey?: string;
  /** The size of the picture that is loaded. The small one by default. */
  source?: PictureSource;
  size?: number;
  variant?: AvatarVariant;
  offline?: boolean;
  /** Makes screen readers read out the name. For a picture without the name beside it. */
  spoken?: boolean;
}

const pictureUrl = (avatar: ProfileAvatar | null | undefined, source: PictureSource) =>
  avatar?.[source]
    ? resolveProfileAvatarUrl(avatar[source], getApiBaseUrl(), avatar.version)
    : null;

export function RoomIdentityAvatar({
  name,
  avatar,
  agent = false,
  ownerAvatar,
  ownerName,
  colorKey,
  source = 'smallUrl',
  size = 38,
  variant = 'identity',
  offline = false,
  spoken = false,
}: RoomIdentityAvatarProps) {
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  const ownPicture = pictureUrl(avatar, source);
  const picture = ownPicture ?? (agent ? pictureUrl(ownerAvatar, source) : null);
  const label = agent && !ownPicture && ownerName ? ownerName : name;
  const square = { width: size, height: size, borderRadius: avatarBorderRadius(size, variant) };

  return (
    <View
      {...(spoken ? { role: 'img', 'aria-label': name } : { 'aria-hidden': true })}
      style={[styles.frame, square, offline && styles.offline]}
    >
      {picture && picture !== failedUrl ? (
        <Image
          source={{ uri: picture }}
          style={square}
          resizeMode="cover"
          onError={() => setFailedUrl(picture)}
        />
      ) : (
        <View
          style={[styles.tile, square, { backgroundColor: stableAvatarColor(colorKey ?? label) }]}
        >
          <Text
            style={[styles.initial, { fontSize: Math.max(11, Math.round(size * 0.38)) }]}
            maxFontSizeMultiplier={1}
          >
            {avatarInitial(label)}
          </Text>
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flexShrink: 0, overflow: 'hidden' },
  tile: { alignItems: 'center', justifyContent: 'center' },
  // Keeps the initial from being selected and copied with the text beside it.
  initial: { color: '#ffffff', fontWeight: '700', userSelect: 'none' },
  offline: { opacity: 0.5, filter: 'grayscale(1)' },
});
