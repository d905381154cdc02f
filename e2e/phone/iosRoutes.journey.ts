import { walkAllRoutes } from './walkAllRoutes';

walkAllRoutes('ios');
