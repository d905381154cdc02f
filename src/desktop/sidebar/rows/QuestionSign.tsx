import { View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { useTooltip } from '@/ui/input/useTooltip';

/** Marks the row of an agent that waits for the person's answer. `text` says so when a mouse rests on the sign. */
export function QuestionSign({ text }: { text: string }) {
  const sign = useTooltip(text);
  return (
    <View ref={sign}>
      <Icon name="hand-left" size={14} tone="brand" />
    </View>
  );
}
