import { useLocalSearchParams } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { DesktopMachineListState } from '@/desktop/machines/DesktopMachineListState';
import { useDesktopMachine } from '@/desktop/machines/useDesktopMachineListModel';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { useListAnswer } from '@/model/account/listAnswers';
import { useAuthStore } from '@/service/sign-in/authStore';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPage } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { RecordGone } from '@/ui/frame/RecordGone';
import { DesktopMachineSharingWorkspace } from './DesktopMachineSharingWorkspace';
import { resolveDesktopMachineSharingSurface } from './sharingSurface';

interface Props {
  machineIdOverride?: string;
  onBack?: () => void;
}

/** Shows the sharing page only to the machine's owner. */
export function DesktopMachineSharingScreen({ machineIdOverride, onBack }: Props) {
  const params = useLocalSearchParams<{ machineId?: string }>();
  const machineId = machineIdOverride ?? params.machineId;
  const accountId = useAuthStore(({ user }) => user?.id);
  const answer = useListAnswer('machines');
  const { machine, surface: list, retry } = useDesktopMachine(machineId);
  const surface = resolveDesktopMachineSharingSurface({ machine, list, answer });

  return machine && surface === 'owner' ? (
    <DesktopMachineSharingWorkspace
      key={`${accountId}:${machine.id}`}
      machine={machine}
      onBack={onBack}
    />
  ) : (
    <NotShareable surface={surface} onRetry={retry} onBack={onBack} />
  );
}

interface BoundaryProps {
  surface: ReturnType<typeof resolveDesktopMachineSharingSurface>;
  onRetry(): void;
  onBack?: () => void;
}

/** Explains why the person can't share the machine. */
function NotShareable({ surface, onRetry, onBack }: BoundaryProps) {
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const openMachines = onBack ?? (() => router.replace('/(main)/machines'));
  const isMissing = surface === 'missing';
  // "owner" only completes the type: the owner sees the sharing page instead.
  const isRefused = surface === 'guest' || surface === 'owner';
  return (
    <DesktopPage
      title={t('machine_share_page_title')}
      onBack={openMachines}
      testID="desktop-machine-sharing-boundary"
    >
      {!isMissing && !isRefused ? (
        <DesktopMachineListState state={surface} onRetry={onRetry} />
      ) : (
        <DesktopStateCard
          icon={isMissing ? 'desktop-outline' : 'lock-closed-outline'}
          body={t(isMissing ? 'machine_not_found' : 'machine_share_owner_only')}
        >
          {isMissing && <RecordGone />}
          <DesktopMachineAction compact label={t('go_manage_machines')} onPress={openMachines} />
        </DesktopStateCard>
      )}
    </DesktopPage>
  );
}
