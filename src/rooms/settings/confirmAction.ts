import { i18n } from '@/i18n/setup';
import { confirm } from '@/platform/dialogs';

/** Asks before something that cannot be undone. `label` names it, and is the title unless given one. */
export async function confirmAction(
  { label, title = label, message }: { label: string; title?: string; message: string },
  action: () => unknown,
): Promise<void> {
  const buttons = { confirmLabel: label, cancelLabel: i18n.t('cancel'), destructive: true };
  if (await confirm({ title, message, ...buttons })) await action();
}
