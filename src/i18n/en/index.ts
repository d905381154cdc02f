import { app } from './app';
import { guide } from './guide';
import { guideAdvanced } from './guideAdvanced';

/** All English texts, including the guide, which is shown in a browser. */
export const en = { ...app, ...guide, ...guideAdvanced };
