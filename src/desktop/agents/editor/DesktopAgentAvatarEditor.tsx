import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { AgentPicture } from '@/agents/editor/AgentPicture';
import { confirmOwnersAvatar } from '@/agents/editor/confirmOwnersAvatar';
import type { ProfileAvatar } from '@/model/account/authUser';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { useModelState } from '@/ui/useModel';
import { type DesktopAgentEditor, isEditable } from './desktopAgentEditor';

interface Props {
  editor: DesktopAgentEditor;
  /** The agent's own picture, as the host has stored it. */
  stored: ProfileAvatar | null;
}

/** Lets the person choose a picture. The next save stores it. */
export function DesktopAgentAvatarEditor({ editor, stored }: Props) {
  const { t } = useTranslation();
  const state = useModelState(editor);
  const { avatar, busy } = state;
  const name = useModelState(editor.form, ({ values }) => values.displayName);
  const disabled = !isEditable(state);
  const picture = avatar === 'owner' ? null : avatar;

  async function showOwnersAvatar(): Promise<void> {
    if (await confirmOwnersAvatar(name)) editor.restoreOwnersAvatar(!!stored);
  }

  return (
    <View style={styles.line}>
      {/* Hidden from the keyboard and from screen readers, because the button beside it does the same. */}
      <Pressable
        aria-hidden
        tabIndex={-1}
        disabled={disabled}
        onPress={editor.chooseAvatar}
        style={({ pressed }) => (pressed || disabled) && styles.dimmed}
      >
        <AgentPicture name={name} avatar={avatar === 'owner' ? null : stored} picture={picture} />
      </Pressable>
      <View style={styles.actions}>
        <DesktopMachineAction
          compact
          icon="image-outline"
          label={t('agents_avatar_change')}
          busy={busy === 'picking'}
          disabled={disabled}
          onPress={editor.chooseAvatar}
          testID="desktop-agent-avatar"
        />
        {(picture || (stored && avatar !== 'owner')) && (
          <DesktopMachineAction
            compact
            label={t('agents_avatar_use_mine')}
            disabled={disabled}
            onPress={showOwnersAvatar}
            testID="desktop-agent-avatar-mine"
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 16 },
  dimmed: { opacity: 0.6 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, flexShrink: 1 },
});
