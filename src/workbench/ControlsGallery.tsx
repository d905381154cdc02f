/*
 * Puts the app's shared controls on one scrolling page, so that their states can be seen and tried
 * by hand. The page itself owns the theme and language switches and the toast; the sections with
 * more behaviour are components that keep their own state. `Section` and `Action` give them a
 * common heading and button. The sample handlers only show an answer or open another control, and
 * change no real data.
 */
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { i18n } from '@/i18n/setup';
import type { PickedFile } from '@/model/attachment';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { actionSheet, alert, confirm } from '@/platform/dialogs';
import { surface } from '@/platform/surface';
import { AttachSheet } from '@/shell/AttachSheet';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { AppPageHeader } from '@/ui/AppPageHeader';
import { RoomIdentityAvatar } from '@/ui/Avatar';
import { BottomSheet } from '@/ui/BottomSheet';
import { UnreadCountBadge } from '@/ui/CountBadge';
import { DesktopContextMenu } from '@/ui/desktop/DesktopContextMenu';
import { useDesktopContextMenu } from '@/ui/desktop/useDesktopContextMenu';
import { EmptyState } from '@/ui/EmptyState';
import { ErrorBoundary } from '@/ui/ErrorBoundary';
import { HeaderBackButton } from '@/ui/HeaderBackButton';
import { HeaderIconButton } from '@/ui/HeaderIconButton';
import { ListItemActionsModal } from '@/ui/ListItemActions';
import { ChatSkeleton, SessionSkeleton } from '@/ui/Skeleton';
import { Toast, type ToastType, useToast } from '@/ui/Toast';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

/**
 * Used wherever a control should show how it copes with too much text: in a header, in
 * confirmations and in sheets.
 */
const longTitle = 'A title that is far too long for the space between the two slots';
/**
 * For controls whose handler has nothing to do in the gallery.
 */
const nothing = () => {};
/**
 * Two files give, for example, `a.png (image/png), b.txt (text/plain)`.
 */
const names = (files: PickedFile[]) =>
  files.map(({ name, mimeType }) => `${name} (${mimeType})`).join(', ');

/** Every shared control in its states, for those who work on them. */
export function ControlsGallery() {
  const { colors, isDark, setTheme } = useTheme();
  const { t } = useTranslation();
  // One toast serves the whole page. Sections call `showToast`, and the single `Toast` at the end
  // draws the result.
  const { toast, showToast, hideToast } = useToast();

  // The toast stands outside the scroll view, so it doesn't scroll away with the content. It stays
  // mounted and gets an empty message while there is none. The samples cover edge cases: names in
  // Chinese, with an emoji or of spaces alone, and counts of one, two and three digits. The
  // language button goes from Chinese to English and from any other language to Chinese.
  return (
    <View style={[styles.page, { backgroundColor: colors.bg }]}>
      <AppPageHeader
        title="Gallery"
        trailing={
          <HeaderIconButton
            icon={isDark ? 'sunny-outline' : 'moon-outline'}
            label="Theme"
            onPress={() => setTheme(isDark ? 'light' : 'dark')}
          />
        }
        leading={
          <HeaderIconButton
            icon="language-outline"
            label="Language"
            onPress={() => i18n.changeLanguage(i18n.language === 'zh' ? 'en' : 'zh')}
          />
        }
      />
      <ScrollView contentContainerStyle={styles.content}>
        <Headers />
        <Section title="Avatars and badges">
          <View style={styles.row}>
            <RoomIdentityAvatar name="A" />
            <RoomIdentityAvatar name="小明" size={44} />
            <RoomIdentityAvatar name="abc" size={56} />
            <RoomIdentityAvatar name="🦊 Fox" />
            <RoomIdentityAvatar name="Builder" agent ownerName="Lin" offline />
            <RoomIdentityAvatar name="  " size={24} />
            {[1, 42, 100].map((count) => (
              <UnreadCountBadge key={count} count={count} />
            ))}
          </View>
        </Section>
        <Section title="Toasts">
          <View style={styles.row}>
            {(['error', 'success', 'info'] satisfies ToastType[]).map((type) => (
              <Action key={type} label={type} onPress={() => showToast(t('attach_file'), type)} />
            ))}
          </View>
        </Section>
        <Dialogs />
        <Sheets />
        {surface === 'desktop' && <ContextMenu />}
        <Section title="Buttons">
          <View style={styles.row}>
            <AccessibleButton onPress={() => showToast('Pressed', 'info')}>
              <Text style={[mobileTypography.body, { color: colors.brand }]}>Ready</Text>
            </AccessibleButton>
            <AccessibleButton busy>
              <Text style={[mobileTypography.body, { color: colors.textTertiary }]}>Busy</Text>
            </AccessibleButton>
          </View>
        </Section>
        <Section title="Loading">
          <SessionSkeleton />
          <ChatSkeleton />
        </Section>
        <Section title="Empty">
          <View style={styles.frame}>
            <EmptyState />
          </View>
        </Section>
        <Failure />
      </ScrollView>
      <Toast
        message={toast?.message ?? ''}
        visible={toast !== null}
        type={toast?.type}
        onHide={hideToast}
      />
    </View>
  );
}

/**
 * Three headers side by side in their variants: a long title squeezed between two slots, a compact
 * one with a badge on the back button, and one with a connection status. That status is passed in
 * as `disconnected`, so it can be seen without losing the connection.
 */
function Headers() {
  return (
    <Section title="Headers">
      <AppPageHeader
        title={longTitle}
        onBack={nothing}
        trailing={<HeaderIconButton icon="add" label="Add" />}
      />
      <AppPageHeader
        title="Compact"
        compact
        leading={
          <HeaderBackButton
            onPress={nothing}
            accessibilityLabel="Back, 7 unread"
            badge={<UnreadCountBadge count={7} />}
          />
        }
        trailing={<HeaderIconButton icon="ellipsis-horizontal" label="More" />}
      />
      <AppPageHeader
        title="Rooms"
        showsConnectivityStatus
        connectivityStatus="disconnected"
        trailing={<HeaderIconButton icon="trash-outline" label="Delete" destructive />}
      />
    </Section>
  );
}

function Dialogs() {
  const { t } = useTranslation();
  const [listActions, setListActions] = useState(false);
  // The last choice appears in the section's title, which shows that the right handler has run:
  // `Dialogs Yes` after a confirmation.
  const [answer, setAnswer] = useState('');
  // Returns a handler instead of setting the answer at once. Otherwise `answers('Rename')` would
  // change the state while the component renders.
  const answers = (text: string) => () => setAnswer(text);
  // The alert and the action sheet get the same buttons, so the two can be compared. `as const`
  // keeps the styles as literal types; as plain strings they would be too wide for a fixed set of
  // styles.
  const choices = [
    { text: 'Rename', onPress: answers('Rename') },
    { text: t('delete'), style: 'destructive' as const, onPress: answers('Delete') },
    { text: t('cancel'), style: 'cancel' as const, onPress: answers('Cancel') },
  ];
  return (
    <Section title={`Dialogs ${answer}`}>
      <View style={styles.row}>
        <Action label="Notice" onPress={() => alert('Saved', 'The file is on your computer.')} />
        <Action label="Three choices" onPress={() => alert('Notes', undefined, choices)} />
        <Action
          label="Confirm"
          onPress={async () => {
            // The handler waits here until the question is answered, and the title keeps the
            // previous answer until then.
            const confirmed = await confirm({
              title: t('delete'),
              message: longTitle,
              confirmLabel: t('delete'),
              cancelLabel: t('cancel'),
              destructive: true,
            });
            setAnswer(confirmed ? 'Yes' : 'No');
          }}
        />
        <Action
          label="Action sheet"
          onPress={() => actionSheet({ title: 'Notes', buttons: choices })}
        />
        <Action label="Row actions" onPress={() => setListActions(true)} />
      </View>
      <ListItemActionsModal
        visible={listActions}
        mode="actions"
        title="Notes"
        pinLabel="Pin"
        deleteLabel={t('delete')}
        deleteMessage={longTitle}
        cancelLabel={t('cancel')}
        onClose={() => setListActions(false)}
        onTogglePin={answers('Pinned')}
        onDelete={answers('Deleted')}
      />
    </Section>
  );
}

/**
 * The two plain sheets are opened by local state, but the attachment sheet through a shared store.
 * `AttachSheet` therefore takes no props here and has to be mounted for its button to have an
 * effect.
 */
function Sheets() {
  const { colors } = useTheme();
  // One value for both sheets, so at most one of them is open. Null means that both are closed.
  const [open, setOpen] = useState<'plain' | 'full' | null>(null);
  const openAttach = useSheetsStore((state) => state.openAttach);
  const close = () => setOpen(null);
  // The same element fills both sheets, so they differ in their headers and not in their text.
  const paragraph = <Text style={[styles.paragraph, { color: colors.text }]}>{longTitle}</Text>;
  return (
    <Section title="Sheets">
      <View style={styles.row}>
        <Action label="Sheet" onPress={() => setOpen('plain')} />
        <Action label="Sheet with controls" onPress={() => setOpen('full')} />
        <Action label="Attach" onPress={() => openAttach(null, (files) => alert(names(files)))} />
      </View>
      <AttachSheet />
      <BottomSheet isOpen={open === 'plain'} onClose={close} title="A sheet">
        {paragraph}
        <Action label="Alert above" onPress={() => alert('Above the sheet')} />
      </BottomSheet>
      <BottomSheet
        isOpen={open === 'full'}
        onClose={close}
        title="New conversation in a project"
        closeButtonStyle="icon"
        headerLeft={<HeaderIconButton icon="refresh" label="Refresh" />}
        headerRight={<HeaderIconButton icon="add" label="Add" />}
      >
        {paragraph}
      </BottomSheet>
    </Section>
  );
}

function ContextMenu() {
  const { colors } = useTheme();
  // The same `menu` object goes to the area through `bindings` and to the menu itself. This is
  // what connects a click on the area with the menu that opens.
  const menu = useDesktopContextMenu();
  return (
    <Section title="Context menu">
      <Pressable role="button" style={styles.row} {...menu.bindings}>
        <Text style={[mobileTypography.secondary, { color: colors.text }]}>Right-click here</Text>
      </Pressable>
      <DesktopContextMenu
        menu={menu}
        actions={[
          { label: 'Rename', onSelect: () => alert('Renamed') },
          { label: 'Move', disabled: true, onSelect: nothing },
          { label: 'Delete', destructive: true, onSelect: () => alert('Deleted') },
        ]}
      />
    </Section>
  );
}

/**
 * Shows what the error boundary draws in place of a control that has failed. The button sets the
 * state, and the next render puts `Failing` inside the boundary.
 */
function Failure() {
  // Kept outside the boundary, so it survives the failure. Nothing sets it back to false: drawing
  // the boundary's content again fails again until this section is mounted anew.
  const [fails, setFails] = useState(false);
  return (
    <Section title="Failure">
      <View style={fails ? styles.crash : styles.row}>
        <ErrorBoundary>
          {fails ? <Failing /> : <Action label="Fail" onPress={() => setFails(true)} />}
        </ErrorBoundary>
      </View>
    </Section>
  );
}

/**
 * The return type is needed: without it TypeScript infers `void` for a function that only throws,
 * and JSX doesn't accept that as a component.
 */
function Failing(): ReactNode {
  // Thrown while rendering on purpose, as a React error boundary doesn't catch errors from event
  // handlers.
  throw new TypeError('This control fails whenever it is drawn');
}

/**
 * Adds no side padding around its children, so headers and skeletons can use the full width. Rows
 * of buttons bring their own padding of 16, which lines them up with the heading.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  const { colors } = useTheme();
  return (
    <View style={styles.section}>
      <Text style={[styles.heading, { color: colors.textMuted }]}>{title}</Text>
      {children}
    </View>
  );
}

/**
 * The plain button of the gallery. Its background depends on `pressed`, so the style is a function
 * that is evaluated for each state.
 */
function Action({ label, onPress }: { label: string; onPress: () => void }) {
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [
        styles.action,
        { backgroundColor: pressed ? colors.surfaceHover : colors.surface },
        { borderColor: colors.border },
      ]}
    >
      <Text style={[mobileTypography.secondary, { color: colors.text }]}>{label}</Text>
    </Pressable>
  );
}

/**
 * These styles are created once, when the module loads, so they hold no theme colours. The
 * components add those while rendering, and a change of theme takes effect at once. `frame` and
 * `crash` set fixed heights because content in a scroll view has no height of its own to fill: 320
 * for the empty state and 640 for the failure.
 */
const styles = StyleSheet.create({
  page: { flex: 1 },
  content: { paddingVertical: 16, gap: 28 },
  section: { gap: 8 },
  heading: { ...mobileTypography.metadata, paddingHorizontal: 16 },
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
  },
  action: {
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: 12,
    borderWidth: StyleSheet.hairlineWidth,
  },
  paragraph: { ...mobileTypography.body, paddingVertical: 16 },
  frame: { height: 320 },
  crash: { height: 640 },
});
