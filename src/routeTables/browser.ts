import type { RouteTable } from '@/routeTables/context';
import { phoneRoutes } from '@/routeTables/phone';

export const browserRoutes: RouteTable = {
  ...phoneRoutes,
  '(main)/voice-chief': () => require('@/routes/(main)/voice-chief-retired'),
};
