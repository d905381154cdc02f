import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { useMachineById } from '@/model/stores/machinesStore';
import { visibleName } from '@/model/text/visibleText';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { machineLabel, sharedBy } from './sharedBy';

/** Says below a page's header that the page is about somebody else's computer, and whose it is. */
export function SharedMachineLine({ machineId }: { machineId: string | undefined }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const machine = useMachineById(machineId);
  if (!machine || !sharedBy(machine, t)) return null;
  return (
    <View style={styles.line} testID="shared-machine">
      <Text step="metadata" tone="secondary" centred numberOfLines={2}>
        {visibleName(machineLabel(machine, t))}
      </Text>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  // On a text, a browser would draw the beginning of the third line into the padding.
  line: { paddingHorizontal: 16, paddingVertical: 4, backgroundColor: colors.surfaceHover },
}));
