import { app } from './app';
import { guide } from './guide';
import { guideAdvanced } from './guideAdvanced';

/** All that is said in English, the guide in a browser included. */
export const en = { ...app, ...guide, ...guideAdvanced };
