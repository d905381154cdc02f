import { useFocusEffect, useIsFocused, useNavigation, useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { useAccountId } from '@/agents/agentPorts';
import { desktopRoomManagementClient } from '@/desktop/rooms/management/desktopRoomManagementClient';
import type { RoomMember } from '@/model/room/room';
import { createAgentChoice } from '@/rooms/agents/choose/agentChoice';
import { MemberAvatar } from '@/rooms/members/MemberAvatar';
import { roomAgentSettingsHref } from '@/rooms/workspace/roomAgentScope';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPage } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { LoadState } from '@/ui/status/LoadState';
import { useReloadOnline } from '@/ui/status/useReloadOnline';
import { useModel } from '@/ui/useModel';

/** Opens the settings of the person's own agent in a room. If there are several, the person selects one. */
export function DesktopRoomAgentChooserScreen(props: { roomId: string; agentIdentityId: string }) {
  const { roomId, agentIdentityId } = props;
  const { t } = useTranslation();
  const router = useRouter();
  const accountId = useAccountId();
  const goBack = useGoBack('/(main)/spaces');
  const navigation = useNavigation();
  // The list may load again while another screen lies on top of this one.
  const open = (agent: RoomMember) =>
    navigation.isFocused() &&
    router.replace(roomAgentSettingsHref(roomId, [agent], agent.ownerUserId));
  const [{ status, agents }, choice] = useModel(
    (latest) =>
      createAgentChoice(
        {
          accountId,
          isSignedIn: whileSameAccount(),
          listMembers: desktopRoomManagementClient.listMembers,
        },
        { roomId, agentIdentityId },
        (agent) => latest().open(agent),
      ),
    [accountId, roomId, agentIdentityId],
    { inputs: { open } },
  );
  useFocusEffect(choice.focus);
  useReloadOnline(status === 'failed' ? choice.load : undefined);
  const leaveKey = { key: 'Escape', allowEditable: true, ignoreWidgets: true };
  useKeyboardShortcut(leaveKey, useIsFocused(), goBack);

  return (
    <DesktopPage
      title={t('agent_participation_title')}
      onBack={goBack}
      testID="desktop-agent-chooser"
    >
      {status === 'loading' && <LoadState state="loading" />}
      {status === 'failed' && (
        <DesktopStateCard
          role="alert"
          icon="warning-outline"
          iconTone="error"
          body={t('agent_participation_load_failed')}
        >
          <DesktopMachineAction compact label={t('retry')} onPress={choice.load} />
        </DesktopStateCard>
      )}
      {status === 'ready' && agents.length === 0 && (
        <DesktopStateCard icon="sparkles-outline" body={t('room_workspace_no_agents')} />
      )}
      {agents.length > 0 && (
        <Section title={t('agent_participation_choose')}>
          {agents.map((agent) => (
            <Row
              key={agent.id}
              title={agent.displayAlias}
              leading={<MemberAvatar member={agent} size={32} />}
              onPress={() => open(agent)}
              testID={`desktop-agent-choice-${agent.agentIdentityId}`}
            />
          ))}
        </Section>
      )}
    </DesktopPage>
  );
}
