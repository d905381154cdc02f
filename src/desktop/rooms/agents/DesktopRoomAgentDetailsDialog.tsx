import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet } from 'react-native';
import { editAgentHref } from '@/agents/agentRoutes';
import { AgentParticipationMutationBoundary } from '@/agents/participation/AgentParticipationMutationBoundary';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { DesktopDetailsFrame } from '@/ui/desktop/DesktopDetailsFrame';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { DesktopPageHeader } from '@/ui/desktop/DesktopPage';
import { DesktopRoomAgentParticipation } from './DesktopRoomAgentParticipation';

interface Props {
  roomId: string;
  agentIdentityId: string;
  onClose(): void;
  /** Called when the person goes to another page, so that the dialogs below this one close too. */
  onLeave?(): void;
}

const sizeIn = ({ width, height }: { width: number; height: number }) => ({
  width: Math.min(520, Math.max(320, width - 48)),
  height: Math.min(680, Math.max(420, height - 48)),
});

/**
 * A dialog about the person's own agent in a room. The dialog is open as long as this component is mounted.
 */
export function DesktopRoomAgentDetailsDialog(props: Props) {
  const { roomId, agentIdentityId, onClose, onLeave } = props;
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const edit = () => {
    onClose();
    onLeave?.();
    router.navigate(editAgentHref(agentIdentityId));
  };
  return (
    <DesktopDetailsFrame
      label={t('agents_detail_title')}
      sizeIn={sizeIn}
      onEscape={onClose}
      onPressBeside={onClose}
      testID="desktop-room-agent-details"
    >
      <DesktopPageHeader
        title={t('agents_detail_title')}
        actions={<DesktopIconButton icon="close" label={t('close')} onPress={onClose} />}
      />
      <ScrollView contentContainerStyle={styles.body} keyboardShouldPersistTaps="handled">
        <AgentParticipationMutationBoundary>
          <DesktopRoomAgentParticipation
            roomId={roomId}
            agentIdentityId={agentIdentityId}
            onEdit={edit}
            onRemoved={onClose}
          />
        </AgentParticipationMutationBoundary>
      </ScrollView>
    </DesktopDetailsFrame>
  );
}

const styles = StyleSheet.create({ body: { padding: 16 } });
