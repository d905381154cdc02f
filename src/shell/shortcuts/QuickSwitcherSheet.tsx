import type { Href } from 'expo-router';
import { type Ref, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, type TextInput, View } from 'react-native';
import { useListAnswer } from '@/model/account/listAnswers';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { projectHref } from '@/projects/projectHref';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { useVisibleProjectRecords } from '@/projects/useVisibleProjectRecords';
import {
  listQuickSwitcherItems,
  type QuickSwitcherItem,
  searchQuickSwitcherItems,
} from '@/shell/shortcuts/quickSwitcherItems';
import { Field } from '@/ui/input/Field';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { UnknownList } from '@/ui/status/UnknownList';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';

interface SheetProps {
  visible: boolean;
  onClose(): void;
  navigate(href: Href): void;
}

export function QuickSwitcherSheet({ visible, onClose, navigate }: SheetProps) {
  const fieldRef = useRef<TextInput>(null);
  const { t } = useTranslation();

  function open(item: QuickSwitcherItem): void {
    onClose();
    if (item.kind === 'project') {
      navigate(projectHref(item));
    } else if (item.kind === 'session') {
      navigate(sessionHref(item.id));
    } else {
      useSheetsStore.getState().openMachinePicker();
    }
  }

  return (
    <BottomSheet
      isOpen={visible}
      onClose={onClose}
      title={t('quick_switcher_title')}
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

/**
 * Mounted only while the sheet is open. So a closed sheet doesn't listen to the stores, and the field is
 * empty when the sheet is opened again.
 */
function Search({ fieldRef, onOpen }: SearchProps) {
  const styles = useStyles();
  const sessions = useSessionsStore((state) => state.sessions);
  const projects = useVisibleProjectRecords();
  const machines = useMachinesStore((state) => state.machines);
  const { t } = useTranslation();
  const answer = useListAnswer('machines', 'projects', 'sessions');
  const hasNoRecords = sessions.length + projects.length + machines.length === 0;
  const [search, setSearch] = useState('');
  const all = useMemo(
    () => listQuickSwitcherItems({ sessions, projects, machines }, t),
    [sessions, projects, machines, t],
  );
  const items = useMemo(() => searchQuickSwitcherItems(all, search), [all, search]);

  return (
    <>
      <Field
        ref={fieldRef}
        role="searchbox"
        label={t('quick_switcher_search')}
        hidesLabel
        placeholder={t('quick_switcher_search')}
        value={search}
        onChangeText={setSearch}
        onSubmitEditing={() => items[0] && onOpen(items[0])}
        autoFocus
        autoCapitalize="none"
        autoCorrect={false}
        style={styles.field}
      />
      {items.map((item, index) => (
        <Row key={index} item={item} onPress={() => onOpen(item)} />
      ))}
      {items.length === 0 &&
        (hasNoRecords && answer !== 'answered' ? (
          <UnknownList answer={answer} failure={t('projects_load_failed')} />
        ) : (
          <Text step="secondary" tone="secondary" centred style={styles.noMatch}>
            {t('quick_switcher_no_match')}
          </Text>
        ))}
    </>
  );
}

function Row({ item, onPress }: { item: QuickSwitcherItem; onPress: () => void }) {
  const styles = useStyles();
  const Title = item.kind === 'session' ? Text : MiddleEllipsisText;
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Text tone="brand" style={styles.kind}>
        {item.kind}
      </Text>
      <View style={styles.lines}>
        <Title numberOfLines={1} style={styles.title}>
          {item.title}
        </Title>
        <Text numberOfLines={1} tone="secondary" style={styles.subtitle}>
          {item.subtitle}
        </Text>
      </View>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  field: { marginTop: 16, marginBottom: 8 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 8, borderRadius: 12 },
  pressed: { backgroundColor: colors.surfaceHover },
  kind: {
    minWidth: 54,
    fontSize: 11,
    lineHeight: 13,
    fontWeight: '800',
    textTransform: 'uppercase',
  },
  lines: { flex: 1, gap: 2 },
  title: { fontSize: 14, lineHeight: 19, fontWeight: '700' },
  subtitle: { fontSize: 12, lineHeight: 16 },
  noMatch: { paddingVertical: 32 },
}));
