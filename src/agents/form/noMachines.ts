/** The text for a form without any machine to choose, for each state of the request for the machines. */
export const NO_MACHINES = {
  awaited: 'machines_loading',
  failed: 'machines_load_failed_title',
  refused: 'machines_permission_title',
  answered: 'agents_runtime_machine_unselected',
} as const;
