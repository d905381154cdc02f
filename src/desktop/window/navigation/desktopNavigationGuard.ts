import { createNavigationGuard } from '@/ui/frame/navigationGuard';

/** Lets the open page ask about unsaved work before a control outside of the page opens another one. */
export const desktopNavigationGuard = createNavigationGuard();
