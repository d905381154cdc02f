import { createNavigationGuard } from '@/ui/frame/navigationGuard';

/**
 * Lets the open page ask about unsaved work before a navigation. Everything outside of that page
 * navigates through this guard.
 */
export const desktopNavigationGuard = createNavigationGuard();
