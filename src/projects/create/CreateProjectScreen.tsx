import { useFocusEffect, useNavigation, useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet } from 'react-native';
import { MachinePickerContent } from '@/machines/picker/MachinePickerContent';
import type { Project } from '@/model/project/project';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { projectHref } from '@/projects/projectHref';
import { reloadMachines } from '@/sync/account/reloadMachines';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Icon } from '@/ui/Icon';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { useReloadOnline } from '@/ui/status/useReloadOnline';
import { metrics } from '@/ui/theme/metrics';
import { useModel } from '@/ui/useModel';
import { createMachineRefresh } from './machineRefresh';

export function CreateProjectScreen() {
  const { t } = useTranslation();
  const router = useRouter();
  const navigation = useNavigation();
  const goBack = useGoBack();
  const [{ failed }, machines] = useModel(() => createMachineRefresh(reloadMachines), []);
  useFocusEffect(machines.focus);
  useReloadOnline(failed ? machines.refresh : undefined);
  // A failed reload is reported only beside a list of machines. Without machines, the picker says why there
  // are none.
  const hasMachines = useMachinesStore((state) => state.machines.length > 0);

  const addMachine = () =>
    router.navigate({ pathname: '/(main)/add-machine', params: { from: 'create-project' } });
  // The project's page replaces this screen, unless the person has already left this screen.
  const open = (project: Project) => navigation.isFocused() && router.replace(projectHref(project));

  return (
    <Screen
      grouped
      header={<AppPageHeader title={t('machine_picker_title')} onBack={goBack} />}
      contentStyle={styles.column}
      testID="create-project-screen"
    >
      <Section style={styles.card}>
        <Row
          leading={<Icon name="add" size={22} tone="brand" />}
          title={t('add_machine')}
          titleTone="brand"
          onPress={addMachine}
          testID="create-project-add-machine"
        />
      </Section>
      {failed && hasMachines && (
        <Pressable role="button" onPress={machines.refresh} testID="create-project-retry">
          <ErrorLine text={t('setup_refresh_failed')} centred style={styles.retry} />
        </Pressable>
      )}
      <MachinePickerContent onCreated={open} />
    </Screen>
  );
}

const styles = StyleSheet.create({
  column: { gap: 12 },
  card: { borderRadius: metrics.card.machineRadius },
  retry: { paddingVertical: 12 },
});
