import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { ProfileAvatar } from '@/model/account/authUser';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { themedStyles } from '@/ui/theme/themedStyles';
import { AgentPicture } from './AgentPicture';
import type { AgentAvatarDraft } from './avatarChange';
import { confirmOwnersAvatar } from './confirmOwnersAvatar';

interface Props {
  name: string;
  /** The agent's stored picture. */
  avatar?: ProfileAvatar | null;
  /** The picture chosen for an agent that doesn't exist yet. */
  picture?: AgentAvatarDraft | null;
  busy: boolean;
  disabled?: boolean;
  editor: { chooseAvatar(): void; removeAvatar(): void };
  testID: string;
}

/**
 * The agent's picture as a button. A press chooses another picture. A long press removes it, so
 * that the agent shows its owner's picture again.
 */
export function AgentAvatarEditor({ name, avatar, picture, editor, ...button }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const hasOwn = !!(avatar || picture);

  async function showOwnersAvatar(): Promise<void> {
    if (hasOwn && (await confirmOwnersAvatar(name))) editor.removeAvatar();
  }

  return (
    <AccessibleButton
      {...button}
      accessibilityLabel={t('agents_avatar_change')}
      accessibilityHint={hasOwn ? t('agents_avatar_use_mine_confirm') : undefined}
      onPress={editor.chooseAvatar}
      onLongPress={showOwnersAvatar}
      style={styles.button}
    >
      <View style={button.busy && styles.dimmed}>
        <AgentPicture name={name} avatar={avatar} picture={picture} />
      </View>
      <View style={styles.badge}>
        <Icon name="camera" size={14} tone="secondary" />
      </View>
      {button.busy && <Spinner aria-hidden tone="primary" style={StyleSheet.absoluteFill} />}
    </AccessibleButton>
  );
}

const useStyles = themedStyles((colors) => ({
  button: { alignSelf: 'center', marginTop: 4 },
  dimmed: { opacity: 0.4 },
  badge: {
    position: 'absolute',
    right: -6,
    bottom: -6,
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    borderWidth: 2,
    borderColor: colors.groupedSurface,
    backgroundColor: colors.surfaceHover,
  },
}));
