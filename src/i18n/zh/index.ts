import { channels } from './channels';
import { desktop } from './desktop';
import { guide } from './guide';
import { guideAdvanced } from './guideAdvanced';
import { organizations } from './organizations';
import { web } from './web';
import { wechat } from './wechat';

/** All that the app says in Chinese. */
export const zh = {
  ...web,
  ...channels,
  ...desktop,
  ...guide,
  ...guideAdvanced,
  ...organizations,
  ...wechat,
};
