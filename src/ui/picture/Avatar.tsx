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
  /** Agents without a picture of their own stand under their owner's picture or name. */
  agent?: boolean;
  ownerAvatar?: ProfileAvatar | null;
  ownerName?: string | null;
  /** What the colour of the tile follows, in place of the name. */
  colorKey?: string;
  /** Which of the avatar's pictures; the small one unless named. */
  source?: PictureSource;
  size?: number;
  variant?: AvatarVariant;
  offline?: boolean;
  /** Nothing beside the picture says whose it is, so screen readers hear it from the picture. */
  spoken?: boolean;
}

const pictureUrl = (avatar: ProfileAvatar | null | undefined, source: PictureSource) =>
  avatar?.[source]
    ? resolveProfileAvatarUrl(avatar[source], getApiBaseUrl(), avatar.version)
    : null;

/** Stands beside the name or in a labelled control, and screen readers pass over it, unless `spoken`. */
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
  const naming = agent && !ownPicture && ownerName ? ownerName : name;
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
          style={[styles.tile, square, { backgroundColor: stableAvatarColor(colorKey ?? naming) }]}
        >
          <Text
            style={[styles.initial, { fontSize: Math.max(11, Math.round(size * 0.38)) }]}
            maxFontSizeMultiplier={1}
          >
            {avatarInitial(naming)}
          </Text>
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flexShrink: 0, overflow: 'hidden' },
  tile: { alignItems: 'center', justifyContent: 'center' },
  // It stands for a picture, and would be copied with the words beside it.
  initial: { color: '#ffffff', fontWeight: '700', userSelect: 'none' },
  offline: { opacity: 0.5, filter: 'grayscale(1)' },
});
