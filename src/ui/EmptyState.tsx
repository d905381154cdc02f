import Ionicons from '@expo/vector-icons/Ionicons';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { useTheme } from './theme';
import { mobileTypography } from './typography';

/** A workspace in which no project is open. */
export function EmptyState() {
  const { colors } = useTheme();
  const { t } = useTranslation();
  const hasMachines = useMachinesStore((state) => state.machines.length > 0);
  const openMachinePicker = useSheetsStore((state) => state.openMachinePicker);
  const openAddMachine = useSheetsStore((state) => state.openAddMachine);

  return (
    <View style={[styles.page, { backgroundColor: colors.bg }]}>
      <View style={styles.mark}>
        <View style={[styles.tint, { backgroundColor: colors.brand }]} />
        <Ionicons name="chatbubbles-outline" size={28} color={colors.brand} />
      </View>
      <Text style={[styles.title, { color: colors.text }]}>
        {t(hasMachines ? 'select_or_create' : 'no_machines')}
      </Text>
      <Pressable
        role="button"
        onPress={hasMachines ? openMachinePicker : openAddMachine}
        style={({ pressed }) => [
          styles.button,
          { backgroundColor: pressed ? colors.brandDark : colors.brand },
        ]}
      >
        <Ionicons name="add" size={20} color="#ffffff" />
        <Text style={styles.buttonText}>
          {t(hasMachines ? 'start_new_project' : 'add_machine_short')}
        </Text>
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 40 },
  mark: { width: 64, height: 64, alignItems: 'center', justifyContent: 'center' },
  tint: { ...StyleSheet.absoluteFill, borderRadius: 32, opacity: 0.1 },
  title: { ...mobileTypography.sectionTitle, textAlign: 'center', marginTop: 20 },
  button: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingLeft: 16,
    paddingRight: 20,
    borderRadius: 22,
    marginTop: 24,
  },
  buttonText: { ...mobileTypography.compactAction, color: '#ffffff' },
});
