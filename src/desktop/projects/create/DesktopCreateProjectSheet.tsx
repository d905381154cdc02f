import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { DesktopMachineListState } from '@/desktop/machines/DesktopMachineListState';
import { useDesktopMachineListModel } from '@/desktop/machines/useDesktopMachineListModel';
import { createDesktopLaunchSheetLifetime } from '@/desktop/projects/launchSheetLifetime';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Text } from '@/ui/Text';
import { useSteadyChoice } from '@/ui/useSteadyChoice';
import { CreateProjectMachine } from './CreateProjectMachine';
import { MachineSelector } from './MachineSelector';

/**
 * Creates a project from a folder of a machine. Any page can open this dialog through `useSheetsStore`,
 * where it is called the "machine picker".
 */
export function DesktopCreateProjectSheet() {
  const isOpen = useSheetsStore((state) => state.machinePickerOpen);
  const accountId = useAuthStore((state) => state.user?.id);
  const lifetime = useMemo(
    () =>
      createDesktopLaunchSheetLifetime({
        account: () => useAuthStore.getState().user?.id ?? null,
        context() {
          const sheets = useSheetsStore.getState();
          return sheets.machinePickerOpen ? sheets : null;
        },
        subscribeAccount: useAuthStore.subscribe,
        close: useSheetsStore.getState().closeMachinePicker,
      }),
    [],
  );
  useEffect(lifetime.start, []);
  return isOpen && accountId ? (
    <CreateProjectContent key={accountId} accountId={accountId} />
  ) : null;
}

function CreateProjectContent({ accountId }: { accountId: string }) {
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const close = useSheetsStore((state) => state.closeMachinePicker);
  const { machines, surface, retry } = useDesktopMachineListModel();
  const [machine, chooseMachine] = useSteadyChoice(machines, ({ id }) => id);
  const [isBusy, setIsBusy] = useState(false);
  const [isCovered, setIsCovered] = useState(false);

  function addMachine(): void {
    close();
    router.navigate('/(main)/machines?add=1');
  }

  return (
    <DesktopDialog
      steady
      title={t('machine_picker_title')}
      busy={isBusy}
      suspended={isCovered}
      onClose={close}
    >
      <View style={styles.content} testID="desktop-create-project">
        {surface !== 'ready' && surface !== 'empty' && (
          <DesktopMachineListState compact={!!machine} state={surface} onRetry={retry} />
        )}
        {surface === 'empty' && (
          <>
            <Text step="desktop.body" tone="secondary">
              {t('no_machines')}
            </Text>
            <DesktopMachineAction compact label={t('add_machine')} onPress={addMachine} />
          </>
        )}
        {machine && (
          <>
            <MachineSelector
              machines={machines}
              selected={machine.id}
              disabled={isBusy}
              onSelect={chooseMachine}
            />
            <CreateProjectMachine
              key={machine.id}
              machine={machine}
              accountId={accountId}
              onBusyChange={setIsBusy}
              onNestedDialogChange={setIsCovered}
              onClose={close}
            />
          </>
        )}
      </View>
    </DesktopDialog>
  );
}

const styles = StyleSheet.create({ content: { gap: 12 } });
