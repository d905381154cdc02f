import type { ComponentType } from 'react';
import type { RouteTable } from '@/routeTables/context';
import { lazyPage } from '@/web/frame/lazyPage';

/**
 * Each page is loaded when it is opened. Somebody who only reads the guide doesn't load the code of a room.
 */
const page = (load: () => Promise<ComponentType>) => {
  const Page = lazyPage(load);
  return () => Page;
};

/** The pages for people without the app: one room, and the public pages. */
export const browserRoutes: RouteTable = {
  '+not-found': () => require('@/shell/redirects').StartRedirect,
  _layout: () => require('@/web/frame/WebLayout').WebLayout,
  index: () => require('@/shell/redirects').BrowserIndexRedirect,
  '(auth)/login': page(async () => (await import('@/web/account/BrowserLogin')).BrowserLogin),
  'account-security': page(
    async () => (await import('@/web/account/BrowserAccountSecurity')).BrowserAccountSecurity,
  ),
  docs: page(async () => (await import('@/web/guide/DocsPage')).DocsPage),
  landing: page(async () => (await import('@/web/landing/PublicSiteRedirect')).PublicSiteRedirect),
  'machine-invites/[token]': page(
    async () => (await import('@/web/account/BrowserMachineInvite')).BrowserMachineInvite,
  ),
  privacy: page(async () => (await import('@/web/privacy/PrivacyPage')).PrivacyPage),
  'spaces/[roomId]': page(async () => (await import('@/web/room/GuestRoomScreen')).GuestRoomScreen),
  'authorize/[intentId]': page(
    async () => (await import('@/web/account/BrowserAuthorization')).BrowserAuthorization,
  ),
  support: page(async () => (await import('@/web/support/SupportPage')).SupportPage),
};
