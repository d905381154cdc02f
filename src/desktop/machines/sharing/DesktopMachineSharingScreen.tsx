import { useLocalSearchParams } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useDesktopMachineListModel } from '@/desktop/machines/useDesktopMachineListModel';
import { useDesktopNavigationRouter } from '@/desktop/shell/navigation/useDesktopNavigationRouter';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPage } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { GonePlace } from '@/ui/frame/GonePlace';
import { LoadState } from '@/ui/status/LoadState';
import { DesktopMachineSharingWorkspace } from './DesktopMachineSharingWorkspace';
import { resolveDesktopMachineSharingSurface } from './sharingSurface';

interface Props {
  machineIdOverride?: string;
  onBack?: () => void;
}

/** Only the owner of a machine gets past this. */
export function DesktopMachineSharingScreen({ machineIdOverride, onBack }: Props) {
  const params = useLocalSearchParams<{ machineId?: string }>();
  const machineId = machineIdOverride ?? params.machineId;
  const accountId = useAuthStore(({ user }) => user?.id);
  const remoteResolved = useMachinesStore((store) => store.remoteResolved);
  const { machines, surface: list, retry } = useDesktopMachineListModel();
  const machine = machines.find(({ id }) => id === machineId);
  const surface = resolveDesktopMachineSharingSurface({ machine, list, remoteResolved });

  return machine && surface === 'owner' ? (
    <DesktopMachineSharingWorkspace
      key={`${accountId}:${machine.id}`}
      machine={machine}
      onBack={onBack}
    />
  ) : (
    <Boundary surface={surface} onRetry={retry} onBack={onBack} />
  );
}

interface BoundaryProps {
  surface: ReturnType<typeof resolveDesktopMachineSharingSurface>;
  onRetry(): void;
  onBack?: () => void;
}

function Boundary({ surface, onRetry, onBack }: BoundaryProps) {
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const openMachines = onBack ?? (() => router.replace('/(main)/machines'));
  const isMissing = surface === 'missing';
  return (
    <DesktopPage
      title={t('machine_share_page_title')}
      onBack={openMachines}
      testID="desktop-machine-sharing-boundary"
    >
      {surface === 'loading' ? (
        <>
          <LoadState state="loading" text={t('machines_loading')} />
          <View style={styles.retry}>
            <DesktopMachineAction compact label={t('retry')} onPress={onRetry} />
          </View>
        </>
      ) : (
        <DesktopStateCard
          icon={isMissing ? 'desktop-outline' : 'lock-closed-outline'}
          body={t(isMissing ? 'machine_not_found' : 'machine_share_owner_only')}
        >
          {isMissing && <GonePlace />}
          <DesktopMachineAction compact label={t('go_manage_machines')} onPress={openMachines} />
        </DesktopStateCard>
      )}
    </DesktopPage>
  );
}

const styles = StyleSheet.create({ retry: { alignItems: 'center' } });
