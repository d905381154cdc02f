import { createNavigationGuard } from '@/ui/frame/navigationGuard';

/** Lets the open page ask about unsaved work before anything outside of that page navigates. */
export const desktopNavigationGuard = createNavigationGuard();
