import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';
import { describeLeftWork, type LeftWork } from './conversationEnd';

/** Tells the person what may still run after a conversation has ended. `name` is that of the agent or session. */
export function tellLeftWork(name: string, left: LeftWork): void {
  if (left.length > 0) alert(name, describeLeftWork(i18n.t, left));
}
