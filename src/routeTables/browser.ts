import type { ComponentType } from 'react';
import type { RouteTable } from '@/routeTables/context';
import { lazyPage } from '@/web/frame/lazyPage';

/**
 * Each page is loaded when it is opened. Somebody who only reads the guide doesn't load the code of a room.
 */
const page = (load: () => Promise<ComponentType>) => {
  const Page = lazyPage(load);
  return () => ({ default: Page });
};

/** The pages for people without the app: one room, and the public pages. */
export const browserRoutes: RouteTable = {
  '+not-found': () => require('@/routes/+not-found'),
  _layout: () => require('@/routes/browser/_layout'),
  index: () => require('@/routes/browser/index'),
  '(auth)/login': page(async () => (await import('@/routes/browser/(auth)/login')).default),
  'account-security': page(async () => (await import('@/routes/browser/account-security')).default),
  docs: page(async () => (await import('@/routes/browser/docs')).default),
  landing: page(async () => (await import('@/routes/browser/landing')).default),
  'machine-invites/[token]': page(
    async () => (await import('@/routes/browser/machine-invites/[token]')).default,
  ),
  privacy: page(async () => (await import('@/routes/browser/privacy')).default),
  'spaces/[roomId]': page(async () => (await import('@/routes/browser/spaces/[roomId]')).default),
  'authorize/[intentId]': page(
    async () => (await import('@/routes/browser/authorize/[intentId]')).default,
  ),
  support: page(async () => (await import('@/routes/browser/support')).default),
};
