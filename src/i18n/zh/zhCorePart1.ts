/** The way back from a worker's conversation to its Manager. */
export const zhCorePart1 = {
  worker_back_to_manager: '返回 Manager',
} as const;
