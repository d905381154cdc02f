import { Share } from 'react-native';
import type { ShareOutcome } from './types';

/** Android does not tell whether the sheet was dismissed: there it is always "shared". */
export async function shareText(message: string, title?: string): Promise<ShareOutcome> {
  const { action } = await Share.share({ message, title });
  return action === Share.dismissedAction ? 'cancelled' : 'shared';
}
