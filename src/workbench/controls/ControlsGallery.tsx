/*
 * Draws one long page of exhibits, so that the shared controls can be seen and tried side by side.
 * Each exhibit keeps the state of its own controls, and most handlers do no more than show that
 * they were called, by an alert, a toast or a changed title. The header switches the theme and the
 * language of the whole app, which redraws the exhibits under the new setting. The more basic
 * controls come from KitExhibits.
 */
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { i18n } from '@/i18n/setup';
import type { PickedFile } from '@/model/message/attachment';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { nextLanguage } from '@/model/text/language';
import { actionSheet, alert, confirm } from '@/platform/dialogs';
import { surface } from '@/platform/surface';
import { AttachSheet } from '@/shell/AttachSheet';
import { DesktopContextMenu } from '@/ui/desktop/menu/DesktopContextMenu';
import { useDesktopContextMenu } from '@/ui/desktop/menu/useDesktopContextMenu';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { ErrorBoundary } from '@/ui/frame/ErrorBoundary';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { HeaderTextButton } from '@/ui/frame/HeaderTextButton';
import { Screen } from '@/ui/frame/Screen';
import { ListItemActionsModal } from '@/ui/list/ListItemActions';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { FieldDialog } from '@/ui/modal/FieldDialog';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { UnreadCountBadge } from '@/ui/status/CountBadge';
import { EmptyState } from '@/ui/status/EmptyState';
import { ChatSkeleton, SessionSkeleton } from '@/ui/status/Skeleton';
import { Toast, type ToastType, useToast } from '@/ui/status/Toast';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { Action, Exhibit, longTitle, nothing, Shelf } from '@/workbench/controls/Exhibit';
import { KitExhibits } from '@/workbench/controls/KitExhibits';

/**
 * Two files read as "a.png (image/png), b.txt (text/plain)", and an empty list gives an empty
 * text.
 */
const names = (files: PickedFile[]) =>
  files.map(({ name, mimeType }) => `${name} (${mimeType})`).join(', ');

/** All shared controls in all their states. */
export function ControlsGallery() {
  const { isDark, setTheme } = useTheme();
  const { t } = useTranslation();
  // The toast is null while there is none. The toasts all share this one state, so the page has a
  // single Toast however many buttons can call for it.
  const { toast, showToast, hideToast } = useToast();

  const header = (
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
          onPress={() => i18n.changeLanguage(nextLanguage(i18n.language))}
        />
      }
    />
  );
  // The Toast stands beside the Screen and not inside it, so it is no part of the content that
  // scrolls.
  return (
    <>
      <Screen scrolls header={header} contentStyle={styles.content}>
        <KitExhibits />
        <Headers />
        <Exhibit title="Avatars and badges">
          <Shelf>
            <RoomIdentityAvatar name="A" />
            <RoomIdentityAvatar name="小明" size={44} />
            <RoomIdentityAvatar name="abc" size={56} />
            <RoomIdentityAvatar name="🦊 Fox" />
            <RoomIdentityAvatar name="Builder" agent ownerName="Lin" offline />
            <RoomIdentityAvatar name="  " size={24} />
            {[1, 42, 100].map((count) => (
              <UnreadCountBadge key={count} count={count} />
            ))}
          </Shelf>
        </Exhibit>
        <Exhibit title="Toasts">
          <Shelf>
            {(['error', 'success', 'info'] satisfies ToastType[]).map((type) => (
              <Action key={type} label={type} onPress={() => showToast(t('attach_file'), type)} />
            ))}
          </Shelf>
        </Exhibit>
        <Dialogs />
        <Sheets />
        {surface === 'desktop' && <ContextMenu />}
        <Exhibit title="Loading">
          <SessionSkeleton />
          <ChatSkeleton />
        </Exhibit>
        <Exhibit title="Empty">
          <View style={styles.frame}>
            <EmptyState />
          </View>
        </Exhibit>
        <Failure />
      </Screen>
      <Toast
        message={toast?.message ?? ''}
        visible={toast !== null}
        type={toast?.type}
        onHide={hideToast}
      />
    </>
  );
}

/**
 * The cases that strain the header's layout: a title too long for its space, a compact header with
 * a badge on its back button, a lost connection, and text in place of an icon. Their buttons lead
 * nowhere, so trying them does not leave the gallery.
 */
function Headers() {
  return (
    <Exhibit title="Headers">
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
      <AppPageHeader
        title="New agent"
        onBack={nothing}
        trailing={<HeaderTextButton label="Create" onPress={nothing} />}
      />
    </Exhibit>
  );
}

/**
 * The last answer is shown in the exhibit's own title, so one can see which callback a dialog has
 * called after the dialog is gone.
 */
function Dialogs() {
  const { t } = useTranslation();
  const [listActions, setListActions] = useState(false);
  const [answer, setAnswer] = useState('');
  // Holds both the text of the field and whether its dialog is open. Null means closed, while an
  // empty text is an open dialog whose field has been cleared, so visibility must be tested
  // against null and not by truthiness.
  const [name, setName] = useState<string | null>(null);
  // Returns a handler, not a result: answers('Rename') does nothing until it is pressed, and then
  // the title reads "Dialogs Rename".
  const answers = (text: string) => () => setAnswer(text);
  // Shared by the alert and the action sheet, so that both show the same ordinary, destructive and
  // cancelling button. The labels of the last two are translated but their answers are not, so the
  // title reads the same in every language.
  const choices = [
    { text: 'Rename', onPress: answers('Rename') },
    { text: t('delete'), style: 'destructive' as const, onPress: answers('Delete') },
    { text: t('cancel'), style: 'cancel' as const, onPress: answers('Cancel') },
  ];
  return (
    <Exhibit title={`Dialogs ${answer}`}>
      <Shelf>
        <Action label="Notice" onPress={() => alert('Saved', 'The file is on your computer.')} />
        <Action label="Three choices" onPress={() => alert('Notes', undefined, choices)} />
        <Action
          label="Confirm"
          onPress={async () => {
            // Unlike alert, which reports through the callback of each button, confirm gives one
            // promise for the whole dialog. The handler waits here until the person has decided.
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
        <Action label="Field" onPress={() => setName('Notes')} />
      </Shelf>
      <FieldDialog
        visible={name !== null}
        title="Rename"
        value={name ?? ''}
        onChangeText={setName}
        confirmLabel={t('confirm')}
        onConfirm={() => {
          // Takes over the typed text before null closes the dialog. Cancelling only closes it, so
          // the answer from before stays in the title.
          setAnswer(name ?? '');
          setName(null);
        }}
        onCancel={() => setName(null)}
      />
      <ListItemActionsModal
        visible={listActions}
        mode="actions"
        title="Notes"
        pinLabel="Pin"
        deleteLabel={t('delete')}
        describeDeletion={async () => longTitle}
        cancelLabel={t('cancel')}
        onClose={() => setListActions(false)}
        onTogglePin={answers('Pinned')}
        onDelete={answers('Deleted')}
      />
    </Exhibit>
  );
}

/**
 * The two bottom sheets share one state and exclude each other. AttachSheet is different: it takes
 * no props here and is opened through the sheets store, so it has to be mounted for the Attach
 * button to have an effect.
 */
function Sheets() {
  const [open, setOpen] = useState<'plain' | 'full' | null>(null);
  // The function given to openAttach receives the picked files, and their names and types are
  // shown in an alert.
  const openAttach = useSheetsStore((state) => state.openAttach);
  const close = () => setOpen(null);
  // One element serves both sheets, so they differ only in their frame: a plain title in one, an
  // icon for closing and a button on either side in the other.
  const paragraph = <Text style={styles.paragraph}>{longTitle}</Text>;
  return (
    <Exhibit title="Sheets">
      <Shelf>
        <Action label="Sheet" onPress={() => setOpen('plain')} />
        <Action label="Sheet with controls" onPress={() => setOpen('full')} />
        <Action label="Attach" onPress={() => openAttach(null, (files) => alert(names(files)))} />
      </Shelf>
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
    </Exhibit>
  );
}

/**
 * The object from the hook ties the two halves together: its bindings go to the area that is
 * clicked, and the whole object goes to the menu. Both must get the same one. The gallery mounts
 * this part on the desktop surface only, so the hook does not run elsewhere.
 */
function ContextMenu() {
  const menu = useDesktopContextMenu();
  return (
    <Exhibit title="Context menu">
      <Shelf>
        <Pressable role="button" {...menu.bindings}>
          <Text step="secondary">Right-click here</Text>
        </Pressable>
      </Shelf>
      <DesktopContextMenu
        menu={menu}
        actions={[
          { label: 'Rename', onSelect: () => alert('Renamed') },
          { label: 'Move', disabled: true, onSelect: nothing },
          { label: 'Delete', destructive: true, onSelect: () => alert('Deleted') },
        ]}
      />
    </Exhibit>
  );
}

/**
 * Shows what ErrorBoundary draws in place of a broken child. A press sets the state, the next
 * drawing contains Failing, and its error is caught by the boundary around it, so the rest of the
 * gallery stays usable.
 */
function Failure() {
  // Kept above the boundary, so it survives the failure. It is never set back: if the boundary
  // draws its children again, they fail again until this exhibit is mounted anew.
  const [fails, setFails] = useState(false);
  return (
    <Exhibit title="Failure">
      <View style={fails && styles.crash}>
        <ErrorBoundary>
          {fails ? (
            <Failing />
          ) : (
            <Shelf>
              <Action label="Fail" onPress={() => setFails(true)} />
            </Shelf>
          )}
        </ErrorBoundary>
      </View>
    </Exhibit>
  );
}

/**
 * The written return type is needed. For a function that only throws, TypeScript would infer void,
 * and such a function is not accepted as a component.
 */
function Failing(): ReactNode {
  throw new TypeError('This control fails whenever it is drawn');
}

/**
 * The frame and crash styles set fixed heights because a scrolling page gives its children none,
 * and a control that fills its parent would have nothing to fill.
 */
const styles = StyleSheet.create({
  content: { paddingVertical: 16, gap: 28 },
  paragraph: { paddingVertical: 16 },
  frame: { height: 320 },
  crash: { height: 640 },
});
