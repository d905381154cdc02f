import { Share } from 'react-native';
import type { ShareOutcome } from './types';

/**
 * On Android the result is always "shared", because Android doesn't report whether the person has
 * cancelled.
 */
export async function shareText(message: string, title?: string): Promise<ShareOutcome> {
  const { action } = await Share.share({ message, title });
  return action === Share.dismissedAction ? 'cancelled' : 'shared';
}
