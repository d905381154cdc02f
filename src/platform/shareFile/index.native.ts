import { shareAsync } from 'expo-sharing';
import type { OutgoingFile } from '@/platform/files/types';

export const shareFile = ({ uri, name, mimeType }: OutgoingFile): Promise<void> =>
  shareAsync(uri, { mimeType, dialogTitle: name });
