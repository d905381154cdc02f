import type { TFunction } from 'i18next';
import type { Machine } from '@/model/machine/machine';
import type { ProjectGroup } from '@/model/project/projectGroups';
import { confirm } from '@/platform/dialogs';
import { setProjectPinned } from '@/projects/projectPrefs';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { nameFirst } from '@/ui/text/nameFirst';

/**
 * Whether the person may delete the project. A project that is known only from its sessions has no record
 * to delete, and one on another account's machine belongs to that account.
 */
export const mayRemoveProject = (
  { id }: Pick<ProjectGroup, 'id'>,
  machine: Pick<Machine, 'role'> | undefined,
): boolean => id !== '' && machine?.role !== 'granted';

export const confirmProjectRemoval = (t: TFunction, projectTitle: string): Promise<boolean> =>
  confirm({
    title: t('remove_project'),
    message: nameFirst(projectTitle, t('remove_project_confirm')),
    confirmLabel: t('remove_project'),
    cancelLabel: t('cancel'),
    destructive: true,
  });

/** Throws if the service refuses. The project and its pin then stay. */
export async function removeProject(
  { id, key }: Pick<ProjectGroup, 'id' | 'key'>,
  runtime: Pick<typeof accountRuntime, 'deleteProject'>,
): Promise<void> {
  await runtime.deleteProject(id);
  setProjectPinned(key, false);
}
