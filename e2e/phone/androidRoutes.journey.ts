import { walkAllRoutes } from './walkAllRoutes';

walkAllRoutes('android');
