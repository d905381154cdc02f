import { app } from './app';
import { guide } from './guide';
import { guideAdvanced } from './guideAdvanced';

/** All that is said in Chinese, the guide in a browser included. */
export const zh = { ...app, ...guide, ...guideAdvanced };
