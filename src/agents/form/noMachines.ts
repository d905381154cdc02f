/** The text shown instead of the machines while there is none to choose. */
export const NO_MACHINES = {
  awaited: 'machines_loading',
  failed: 'machines_load_failed_title',
  answered: 'agents_runtime_machine_unselected',
} as const;
