/**
 * The text that is shown in place of the machines if there is none to choose. Depends on the answer to the
 * request for the list.
 */
export const NO_MACHINES = {
  awaited: 'machines_loading',
  failed: 'machines_load_failed_title',
  answered: 'agents_runtime_machine_unselected',
} as const;
