import { useRouter } from 'expo-router';
import { type Ref, useMemo, useRef, useState } from 'react';
import { Pressable, StyleSheet, Text, TextInput, View } from 'react-native';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import {
  listQuickSwitcherItems,
  type QuickSwitcherItem,
} from '@/shell/shortcuts/quickSwitcherItems';
import { quickSwitcherTexts as texts } from '@/shell/shortcuts/shortcutTexts';
import { BottomSheet } from '@/ui/BottomSheet';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

export function QuickSwitcherSheet({
  visible,
  onClose,
}: {
  visible: boolean;
  onClose: () => void;
}) {
  const router = useRouter();
  const fieldRef = useRef<TextInput>(null);

  function open(item: QuickSwitcherItem): void {
    onClose();
    if (item.kind === 'project') {
      const { machineId, workDir } = item;
      router.navigate({ pathname: '/(main)/project', params: { machineId, workDir } });
    } else if (item.kind === 'session') {
      router.navigate(`/(main)/chat/${encodeURIComponent(item.id)}`);
    } else {
      useSheetsStore.getState().openMachinePicker();
    }
  }

  return (
    <BottomSheet
      isOpen={visible}
      onClose={onClose}
      title={texts.title}
      preferDialogOnWeb
      initialFocusRef={fieldRef}
      avoidKeyboard={false}
    >
      <Search fieldRef={fieldRef} onOpen={open} />
    </BottomSheet>
  );
}

interface SearchProps {
  fieldRef: Ref<TextInput>;
  onOpen: (item: QuickSwitcherItem) => void;
}

/** Exists only in the open sheet: a closed one follows no store and has forgotten its text. */
function Search({ fieldRef, onOpen }: SearchProps) {
  const { colors } = useTheme();
  const sessions = useSessionsStore((state) => state.sessions);
  const projects = useProjectsStore((state) => state.projects);
  const machines = useMachinesStore((state) => state.machines);
  const [search, setSearch] = useState('');
  const items = useMemo(
    () => listQuickSwitcherItems({ sessions, projects, machines }, search),
    [sessions, projects, machines, search],
  );

  return (
    <>
      <TextInput
        ref={fieldRef}
        role="searchbox"
        aria-label={texts.placeholder}
        placeholder={texts.placeholder}
        placeholderTextColor={colors.textTertiary}
        value={search}
        onChangeText={setSearch}
        autoFocus
        autoCapitalize="none"
        autoCorrect={false}
        style={[
          styles.field,
          { color: colors.text, backgroundColor: colors.surface, borderColor: colors.border },
        ]}
      />
      {items.map((item, index) => (
        <Row key={index} item={item} onPress={() => onOpen(item)} />
      ))}
      {items.length === 0 && (
        <Text style={[styles.noMatch, { color: colors.textSecondary }]}>{texts.noMatch}</Text>
      )}
    </>
  );
}

function Row({ item, onPress }: { item: QuickSwitcherItem; onPress: () => void }) {
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && { backgroundColor: colors.surfaceHover }]}
    >
      <Text style={[styles.kind, { color: colors.brand }]}>{item.kind}</Text>
      <View style={styles.lines}>
        <Text numberOfLines={1} style={[styles.title, { color: colors.text }]}>
          {item.title}
        </Text>
        <Text numberOfLines={1} style={[styles.subtitle, { color: colors.textSecondary }]}>
          {item.subtitle}
        </Text>
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  field: {
    ...mobileTypography.secondary,
    minHeight: 44,
    marginTop: 16,
    marginBottom: 8,
    paddingHorizontal: 12,
    borderRadius: 12,
    borderWidth: 1,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 8, borderRadius: 12 },
  kind: { width: 54, fontSize: 11, fontWeight: '800', textTransform: 'uppercase' },
  lines: { flex: 1, gap: 2 },
  title: { fontSize: 14, lineHeight: 19, fontWeight: '700' },
  subtitle: { fontSize: 12, lineHeight: 16 },
  noMatch: { ...mobileTypography.secondary, paddingVertical: 32, textAlign: 'center' },
});
