import { createNavigationGuard } from '@/ui/frame/navigationGuard';

/** For whatever leads to another page from outside the page that is shown. */
export const desktopNavigationGuard = createNavigationGuard();
