import type { ViewStyle } from 'react-native';

/** The column at the foot of a conversation, with the attachments, the notices and the input card. */
export const composerArea: ViewStyle = {
  width: '100%',
  maxWidth: 860,
  alignSelf: 'center',
  gap: 8,
  paddingTop: 4,
  paddingHorizontal: 12,
};
