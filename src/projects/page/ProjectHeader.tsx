/*
 * Draws the top bar of a project page from values passed in, and keeps no state of its own. The
 * machine state shapes the title and dims the button for a new chat, while the unread count of the
 * other projects decides about the badge on the back button and the room beside the title.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import {
  type MachinePresentationState,
  machineStatusKey,
} from '@/machines/presence/machinePresentation';
import { alert } from '@/platform/dialogs';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { useGoBack } from '@/ui/frame/useGoBack';
import { UnreadCountBadge } from '@/ui/status/CountBadge';
import { formatProjectHeaderTitle, type ProjectPageState } from './projectPage';

interface Props {
  page: Pick<ProjectPageState, 'machineLabel' | 'directoryLabel' | 'otherUnreadCount'>;
  machineState: MachinePresentationState;
  /**
   * With 'hidden' there is no button, and with 'disabled' it is dimmed and cannot be pressed. With
   * 'offered' it is dimmed too while the machine is not online, but a press still reaches
   * `onNewChat`, which can then tell the reason.
   */
  newChat: 'offered' | 'disabled' | 'hidden';
  onNewChat(): void;
}

export function ProjectHeader({ page, machineState, newChat, onNewChat }: Props) {
  const { t } = useTranslation();
  const goBack = useGoBack();
  const { machineLabel, directoryLabel, otherUnreadCount: count } = page;
  // Without a key for the state, the title gets an empty status, which adds no brackets, and is
  // not compact.
  const statusKey = machineStatusKey(machineState);

  // This is `false` for a count of 0, so the back button gets no badge.
  const unread = count > 0 && (
    <View testID="project-back-unread">
      <UnreadCountBadge count={count} />
    </View>
  );
  return (
    <AppPageHeader
      title={formatProjectHeaderTitle(machineLabel, directoryLabel, statusKey ? t(statusKey) : '')}
      compact={!!statusKey}
      titleProps={{ ellipsizeMode: 'middle', style: count > 0 && styles.besideBadge }}
      leading={
        <HeaderBackButton
          onPress={goBack}
          badge={unread}
          accessibilityLabel={count > 0 ? t('back_to_projects_with_unread', { count }) : undefined}
          testID="project-back"
        />
      }
      trailing={
        newChat !== 'hidden' && (
          <View style={(machineState !== 'online' || newChat === 'disabled') && styles.dimmed}>
            <HeaderIconButton
              icon="add"
              label={t('start_new_chat')}
              accessibilityHint={t('start_new_chat_hint')}
              disabled={newChat === 'disabled'}
              onPress={onNewChat}
              onLongPress={() => alert(t('start_new_chat'), t('start_new_chat_hint'))}
              testID="project-new-chat"
            />
          </View>
        )
      }
    />
  );
}

const styles = StyleSheet.create({
  besideBadge: { marginHorizontal: 26 },
  dimmed: { opacity: 0.45 },
});
