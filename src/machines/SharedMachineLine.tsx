import { useTranslation } from 'react-i18next';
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
    <Text
      step="metadata"
      tone="secondary"
      centred
      numberOfLines={2}
      style={styles.line}
      testID="shared-machine"
    >
      {visibleName(machineLabel(machine, t))}
    </Text>
  );
}

const useStyles = themedStyles((colors) => ({
  line: { paddingHorizontal: 16, paddingVertical: 4, backgroundColor: colors.surfaceHover },
}));
