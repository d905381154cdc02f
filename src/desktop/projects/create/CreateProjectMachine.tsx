import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInput, View } from 'react-native';
import {
  desktopAccountActions,
  getDesktopAccountRuntimeState,
  useDesktopAccountSync,
} from '@/desktop/bridge/desktopAccountActions';
import { useDesktopControlState } from '@/desktop/machines/thisComputer/useDesktopControlState';
import { DesktopProjectDirectoryPicker } from '@/desktop/projects/directory/DesktopProjectDirectoryPicker';
import {
  isAccountReady,
  isClientMissing,
  isThisComputer,
} from '@/desktop/projects/machineReadiness';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { describeFailure } from '@/i18n/describeFailure';
import type { PlainMessageKey } from '@/i18n/keys';
import { endsInBlank } from '@/machines/directory/directoryWalk';
import { isViewOnly } from '@/machines/presence/machineOwnership';
import { useMachinePresentationState } from '@/machines/presence/useMachinePresentationState';
import { errorMessage } from '@/model/failure/errorMessage';
import type { Machine } from '@/model/machine/machine';
import { machineById } from '@/model/stores/machinesStore';
import { pickDesktopProjectDirectory } from '@/platform/desktopHost/files';
import { alert } from '@/platform/dialogs';
import { getLastWorkDir } from '@/projects/launch/launchMemory';
import { projectHref } from '@/projects/projectHref';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { DesktopDialogButtons } from '@/ui/desktop/DesktopDialogButtons';
import { DesktopDialogClose } from '@/ui/desktop/DesktopDialogClose';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Field } from '@/ui/input/Field';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { useIsMounted } from '@/ui/useIsMounted';
import { useModel } from '@/ui/useModel';
import { createProjectCreation } from './projectCreation';

/** Texts for two failures that have a special meaning in this dialog. */
const OWN_TEXTS = new Map<string, PlainMessageKey>([
  ['project_context_required', 'working_dir_placeholder'],
  ['permission_denied', 'machines_permission_body'],
]);

const signedInId = () => useAuthStore.getState().user?.id ?? null;

interface Props {
  machine: Machine;
  accountId: string;
  onBusyChange(isBusy: boolean): void;
  onNestedDialogChange(isOpen: boolean): void;
  onClose(): void;
}

/** Asks for a folder on the chosen machine. The folder becomes a project. */
export function CreateProjectMachine({ machine, accountId, onClose, ...dialog }: Props) {
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const field = useRef<TextInput>(null);
  const [isBrowsing, setIsBrowsing] = useState(false);
  const [isPickerOpen, setIsPickerOpen] = useState(false);
  const control = useDesktopControlState();
  const runtime = useDesktopAccountSync();
  const relayPhase = useRelayConnectivitySnapshot()?.phase;
  const presence = useMachinePresentationState(machine.online, relayPhase, machine.id);

  const isLocal = isThisComputer(machine.id, control);
  const clientMissing = isClientMissing(machine.id, control);
  const { status } = control;
  const localRuns = !!status?.running && status.paired && !status.stale && !status.error;
  const available = isLocal ? localRuns : presence === 'online';
  const isReady = isAccountReady(runtime, accountId);
  const editable = available && !isViewOnly(machine) && !machine.remoteAccessDisabledAt;
  const canSubmit = editable && isReady;

  const inputs = { available, t, onClose, router };
  const [{ workDir, pending, error, focusWorkDirRequest }, creation] = useModel(
    (latest: () => typeof inputs) =>
      createProjectCreation({
        accountId,
        machineId: machine.id,
        initialWorkDir: getLastWorkDir(machine.id),
        current: () => {
          const now = getDesktopAccountRuntimeState();
          return {
            accountId: signedInId(),
            machine: machineById(machine.id),
            connected:
              isAccountReady(now, accountId) && now.status?.connectivity?.phase === 'connected',
            available: latest().available,
          };
        },
        canonicalize: desktopAccountActions.canonicalizeProject,
        onCreated(project) {
          latest().onClose();
          latest().router.navigate(projectHref(project));
        },
        describeError(failure) {
          const { t } = latest();
          const key = OWN_TEXTS.get(errorMessage(failure));
          return key ? t(key) : describeFailure(failure, t('error_unknown'));
        },
        tellFailure: (text) => alert(latest().t('machine_picker_title'), text),
      }),
    [accountId, machine.id],
    { inputs },
  );

  useEffect(() => {
    if (focusWorkDirRequest > 0) field.current?.focus();
  }, [focusWorkDirRequest]);

  const { onBusyChange, onNestedDialogChange } = dialog;
  useEffect(() => {
    onBusyChange(pending);
    return () => onBusyChange(false);
  }, [pending, onBusyChange]);
  // A layout effect reports that the picker has closed before the focus returns to this dialog. If the
  // report came later, the next Escape would not close the dialog.
  useLayoutEffect(() => {
    onNestedDialogChange(isPickerOpen);
    return () => onNestedDialogChange(false);
  }, [isPickerOpen, onNestedDialogChange]);

  const isMounted = useIsMounted();
  const isCurrent = useCallback(
    () => isMounted() && signedInId() === accountId,
    [isMounted, accountId],
  );

  async function browse(): Promise<void> {
    if (!isLocal) return setIsPickerOpen(true);
    setIsBrowsing(true);
    try {
      const path = await pickDesktopProjectDirectory();
      if (!isCurrent()) return;
      // `undefined` means that the host has no dialog for choosing a folder. Then the picker lists this
      // computer's folders, like those of any other machine.
      if (path === undefined) setIsPickerOpen(true);
      else if (path && endsInBlank(path)) creation.setExternalError(t('dir_ends_in_blank'));
      else if (path) creation.setWorkDir(path);
    } catch (failure) {
      if (isCurrent()) creation.setExternalError(describeFailure(failure, t('error_unknown')));
    } finally {
      if (isCurrent()) setIsBrowsing(false);
    }
  }

  const hint = clientMissing
    ? 'desktop_client_missing_body'
    : presence === 'offline'
      ? 'machine_offline_restart_hint'
      : isReady && presence === 'online'
        ? 'machines_permission_body'
        : 'relay_not_connected_short';

  return (
    <View style={styles.form}>
      <Field
        ref={field}
        label={t('desktop_create_project_work_dir')}
        value={workDir}
        onChangeText={creation.setWorkDir}
        onSubmitEditing={() => canSubmit && creation.create()}
        submitBehavior="submit"
        editable={editable && !pending}
        autoCapitalize="none"
        autoCorrect={false}
        testID="desktop-create-project-work-dir"
      />
      <DesktopMachineAction
        compact
        icon="folder-open-outline"
        label={t('agents_browse_work_directory')}
        disabled={pending || isBrowsing || !editable}
        onPress={browse}
        testID="desktop-create-project-browse"
      />
      <Text step="desktop.metadata" tone="secondary">
        {t('desktop_create_project_name_hint')}
      </Text>
      {!canSubmit && (
        <Text step="desktop.metadata" tone="secondary" aria-live="polite">
          {t(hint)}
        </Text>
      )}
      <ErrorLine text={error} />
      <DesktopDialogButtons style={styles.buttons}>
        <DesktopDialogClose label={t('cancel')} onPress={onClose} />
        <DesktopMachineAction
          compact
          primary
          label={t('start_new_project')}
          busy={pending}
          disabled={!canSubmit}
          onPress={creation.create}
          testID="desktop-create-project-submit"
        />
      </DesktopDialogButtons>
      {isPickerOpen && editable && (
        <DesktopProjectDirectoryPicker
          machineId={machine.id}
          initialPath={workDir}
          returnFocusRef={field}
          onSelect={(path) => isCurrent() && creation.setWorkDir(path)}
          onClose={() => setIsPickerOpen(false)}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  form: { gap: 8 },
  buttons: { marginTop: 8 },
});
