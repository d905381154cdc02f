/*
 * Fills the page with an icon, a title and one button. Whether the machines store holds a machine
 * decides the title, the button's label and its action together: the button opens the machine
 * picker if there is one, and otherwise the sheet for adding a machine.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** Shown while no project is open. */
export function EmptyState() {
  const styles = useStyles();
  const { t } = useTranslation();
  // Selects a boolean instead of the list, so the result stays the same when a second machine is
  // added.
  const hasMachines = useMachinesStore((state) => state.machines.length > 0);
  const openMachinePicker = useSheetsStore((state) => state.openMachinePicker);
  const openAddMachine = useSheetsStore((state) => state.openAddMachine);

  return (
    <View style={styles.page}>
      <View style={styles.mark}>
        <View style={styles.tint} />
        <Icon name="chatbubbles-outline" size={28} tone="brand" />
      </View>
      <Text step="sectionTitle" centred style={styles.title}>
        {t(hasMachines ? 'select_or_create' : 'no_machines')}
      </Text>
      <Button
        pill
        icon="add"
        label={t(hasMachines ? 'start_new_project' : 'add_machine_short')}
        onPress={hasMachines ? openMachinePicker : openAddMachine}
        style={styles.button}
      />
    </View>
  );
}

/**
 * The tint is a layer of its own behind the icon, because an opacity on `mark` would fade the icon
 * too. Its radius is half of 64, which makes it a circle.
 */
const useStyles = themedStyles((colors) => ({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 40,
    backgroundColor: colors.bg,
  },
  mark: { width: 64, height: 64, alignItems: 'center', justifyContent: 'center' },
  tint: {
    ...StyleSheet.absoluteFill,
    borderRadius: 32,
    opacity: 0.1,
    backgroundColor: colors.brand,
  },
  title: { marginTop: 20 },
  button: { marginTop: 24 },
}));
