/** Conversations of a worker. */
export const enCorePart1 = {
  worker_back_to_manager: 'Back to Manager',
} as const;
