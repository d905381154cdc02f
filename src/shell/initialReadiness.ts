interface Surroundings {
  /** True where pages are drawn without a window. */
  server: boolean;
  web: boolean;
  desktop: boolean;
  /** The page of a single room in a browser. */
  singleRoomWeb: boolean;
}

/** Whether a surface may draw before the start-up work has ended. The phone never may. */
export function isInitialAppReady({ server, web, desktop, singleRoomWeb }: Surroundings): boolean {
  return server || singleRoomWeb || (web && !desktop);
}
