import { app } from './app';
import { guide } from './guide';
import { guideAdvanced } from './guideAdvanced';

/** All Chinese texts, including the guide, which is shown in a browser. */
export const zh = { ...app, ...guide, ...guideAdvanced };
