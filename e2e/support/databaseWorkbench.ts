import type { Page } from 'playwright-core';
import type { DatabaseTasks } from '@/workbench/DatabaseWorkbench';
import { at } from './app';

export const DATABASE_WORKBENCH = '/workbench/database';

/** Runs a task of the workbench page. Returns its result, or throws its error. */
export async function runDatabaseTask<Name extends keyof DatabaseTasks>(
  page: Page,
  name: Name,
): Promise<Awaited<ReturnType<DatabaseTasks[Name]>>> {
  await at(page, name).click();
  const { result, error } = JSON.parse(await at(page, 'outcome').innerText({ timeout: 0 }));
  if (error) throw new Error(error);
  return result;
}
