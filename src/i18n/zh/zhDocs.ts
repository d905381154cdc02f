import { zhDocsPart1 } from './zhDocsPart1';
import { zhDocsPart2 } from './zhDocsPart2';

export const zhDocs = { ...zhDocsPart1, ...zhDocsPart2 };
