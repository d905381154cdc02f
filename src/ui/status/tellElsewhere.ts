import type { PlainMessageKey } from '@/i18n/keys';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';
import { whenNobodyTypes } from '@/ui/input/typing';

/** Reports something about a page that the person has left. `title` is the name of what the page shows. */
export async function tellElsewhere(title: string, text: PlainMessageKey): Promise<void> {
  // The next key would close the dialog.
  await whenNobodyTypes();
  alert(title, i18n.t(text));
}
