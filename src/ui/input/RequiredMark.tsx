import { Text } from '@/ui/Text';

/** Ends the label of a field that has to be filled. Screen readers hear that from the field. */
export function RequiredMark() {
  return (
    <Text aria-hidden tone="error">
      {' *'}
    </Text>
  );
}
