import type { DesktopNotification } from '@/platform/desktopHost/bridge';

const ROUTE =
  /^(?:\/agents\/|\/machine\/|\/chat\/|\/room-workspace\?roomId=)[A-Za-z\d._~-]{1,256}$/;

/** Whether a notification may open the route. */
export const isDesktopNotificationNavigationRoute = (route: string): boolean => ROUTE.test(route);

export const routeOfTarget = ({ kind, id }: DesktopNotification['target']): string =>
  kind === 'session' ? `/chat/${id}` : `/room-workspace?roomId=${id}`;
