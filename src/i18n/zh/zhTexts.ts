import { zh } from './index';
import { zhShared } from './zhShared';
import { zhShell } from './zhShell';

/** All that the app says in Chinese: the catalog, and the small tables that stand beside it. */
export const zhTexts = { ...zhShared, ...zhShell, ...zh };
