import type { TFunction } from 'i18next';
import type { MachineListFailure } from '@/machines/list/machineList';

/** The texts for a notice in place of the machines. */
const WHOLE = {
  forbidden: ['machines_permission_title', 'machines_permission_body'],
  offline: ['machines_offline_title', 'machines_offline_body'],
  error: ['machines_load_failed_title', 'machines_load_failed_body'],
} as const;

/** The texts for a notice above the stored machines. */
const COMPACT = {
  forbidden: WHOLE.forbidden,
  offline: ['machines_cached_offline_title', 'machines_cached_offline_body'],
  error: ['machines_load_failed_title', 'machines_cached_load_failed_body'],
} as const;

export function describeListFailure(failure: MachineListFailure, compact: boolean, t: TFunction) {
  const [title, text] = (compact ? COMPACT : WHOLE)[failure];
  return { title: t(title), text: t(text) };
}
