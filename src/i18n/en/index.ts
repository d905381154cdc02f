import { enAgentSetup } from './enAgentSetup';
import { enChatPreferences } from './enChatPreferences';
import { enCorePart1 } from './enCorePart1';
import { enCorePart2 } from './enCorePart2';
import { enCorePart3 } from './enCorePart3';
import { enCorePart4 } from './enCorePart4';
import { enCorePart5 } from './enCorePart5';
import { enDocs } from './enDocs';
import { enSchedules } from './enSchedules';
import { enSetup } from './enSetup';
import { enShell } from './enShell';

/** The English catalog. Each key stands in one table only. */
export const en = {
  ...enAgentSetup,
  ...enSetup,
  ...enCorePart1,
  ...enSchedules,
  ...enCorePart2,
  ...enCorePart3,
  ...enCorePart4,
  ...enCorePart5,
  ...enChatPreferences,
  ...enDocs,
  ...enShell,
} as const;
