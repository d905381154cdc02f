import type { ViewStyle } from 'react-native';

/** The column at the foot of a conversation, in which strip, notices and input card stand. */
export const composerArea: ViewStyle = {
  width: '100%',
  maxWidth: 860,
  alignSelf: 'center',
  gap: 8,
  paddingTop: 4,
  paddingHorizontal: 12,
};
