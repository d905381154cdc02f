/*
 * Shows the picture and the nickname of the account side by side, with the dialog that edits the
 * nickname. The saved values come from `user`, while the draft and the busy flags come from the
 * editor model. Presses and typing go to the editor, and nothing is kept in the component itself.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import type { AuthUser } from '@/model/account/authUser';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Card } from '@/ui/list/Card';
import { FieldDialog } from '@/ui/modal/FieldDialog';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { useModelState } from '@/ui/useModel';
import type { ProfileEditor } from './profileEditor';

/**
 * Limits only what the field accepts. The editor sends the draft without checking its length.
 */
const LONGEST_NICKNAME = 40;

/** The person's picture and nickname. Each can be pressed to change it. */
export function ProfileIdentityCard({ user, editor }: { user: AuthUser; editor: ProfileEditor }) {
  const { t } = useTranslation();
  const { editing, draft, saving, avatarBusy } = useModelState(editor);
  const name = user.name ?? '';
  // A missing name and one of only spaces both show the "unset" text, also to screen readers. The
  // avatar still receives the name as it is stored.
  const shownName = name.trim() || t('profile_nickname_unset');
  // The picture is dimmed and busy until the upload ends. The dialog follows `editing`, which the
  // editor leaves true when a save fails, so the typed text is still there for another attempt.
  return (
    <Card style={styles.card}>
      <AccessibleButton
        accessibilityLabel={t('profile_avatar_choose')}
        busy={avatarBusy}
        onPress={editor.chooseAvatar}
        style={({ pressed }) => (pressed || avatarBusy) && styles.dimmed}
        testID="profile-avatar"
      >
        <RoomIdentityAvatar
          name={name}
          colorKey={user.id}
          avatar={user.avatar}
          source="mediumUrl"
          size={56}
        />
      </AccessibleButton>
      <AccessibleButton
        accessibilityLabel={t('profile_nickname')}
        accessibilityValue={{ text: shownName }}
        onPress={editor.editNickname}
        style={({ pressed }) => [styles.nickname, pressed && styles.dimmed]}
        testID="profile-nickname"
      >
        <Text
          step="listTitle"
          tone={name.trim() ? 'primary' : 'secondary'}
          numberOfLines={1}
          style={styles.name}
        >
          {shownName}
        </Text>
        <Icon name="chevron-forward" size={metrics.row.chevron} tone="tertiary" />
      </AccessibleButton>
      <FieldDialog
        visible={editing}
        title={t('profile_nickname')}
        value={draft}
        onChangeText={editor.changeDraft}
        field={{ maxLength: LONGEST_NICKNAME, placeholder: t('profile_nickname_placeholder') }}
        confirmLabel={t('save')}
        busy={saving}
        locksWhileBusy
        onConfirm={editor.saveNickname}
        onCancel={editor.cancelNickname}
        testID="nickname-dialog"
      />
    </Card>
  );
}

/**
 * The name takes the free width, which keeps the chevron at the end of the row and cuts a long
 * name to one line.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  nickname: { flex: 1, minHeight: 56, flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flex: 1 },
  dimmed: { opacity: 0.62 },
});
