import { navigationGuard } from '@/ui/frame/navigationGuard';

/**
 * Lets the open page ask about unsaved work before a control outside of the page opens another one. The desktop has
 * the same guard as the phone, so that screens and dialogs of both surfaces register only once.
 */
export const desktopNavigationGuard = navigationGuard;
