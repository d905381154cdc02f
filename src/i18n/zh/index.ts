import { zhAgentSetup } from './zhAgentSetup';
import { zhChatPreferences } from './zhChatPreferences';
import { zhCorePart1 } from './zhCorePart1';
import { zhCorePart2 } from './zhCorePart2';
import { zhCorePart3 } from './zhCorePart3';
import { zhCorePart4 } from './zhCorePart4';
import { zhCorePart5 } from './zhCorePart5';
import { zhDocs } from './zhDocs';
import { zhSchedules } from './zhSchedules';
import { zhSetup } from './zhSetup';

/** Some keys stand in two tables: the later table's text is the one that shows. */
export const zh = {
  ...zhAgentSetup,
  ...zhSetup,
  ...zhCorePart1,
  ...zhSchedules,
  ...zhCorePart2,
  ...zhCorePart3,
  ...zhCorePart4,
  ...zhCorePart5,
  ...zhChatPreferences,
  ...zhDocs,
};
