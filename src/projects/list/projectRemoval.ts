import type { TFunction } from 'i18next';
import type { Machine } from '@/model/machine/machine';
import type { ProjectGroup } from '@/model/project/projectGroups';
import { confirm } from '@/platform/dialogs';
import { setProjectPinned } from '@/projects/projectPrefs';
import type { accountRuntime } from '@/sync/account/accountRuntime';

/** A project on a machine that another account shares is not this one's to delete. */
export const mayRemoveProject = (machine: Pick<Machine, 'role'> | undefined): boolean =>
  machine?.role !== 'granted';

export const confirmProjectRemoval = (t: TFunction): Promise<boolean> =>
  confirm({
    title: t('remove_project'),
    message: t('remove_project_confirm'),
    confirmLabel: t('remove_project'),
    cancelLabel: t('cancel'),
    destructive: true,
  });

/** Fails when the service refuses; the project and its pin then stay. */
export async function removeProject(
  { id, key }: Pick<ProjectGroup, 'id' | 'key'>,
  runtime: Pick<typeof accountRuntime, 'deleteProject'>,
): Promise<void> {
  await runtime.deleteProject(id);
  setProjectPinned(key, false);
}
