import { channels } from './channels';
import { desktop } from './desktop';
import { organizations } from './organizations';
import { web } from './web';
import { wechat } from './wechat';

/** What the app itself says in Chinese. */
export const app = { ...web, ...channels, ...desktop, ...organizations, ...wechat };
