import { channels } from './channels';
import { desktop } from './desktop';
import { organizations } from './organizations';
import { web } from './web';
import { wechat } from './wechat';

/** All Chinese texts of the app itself. */
export const app = { ...web, ...channels, ...desktop, ...organizations, ...wechat };
