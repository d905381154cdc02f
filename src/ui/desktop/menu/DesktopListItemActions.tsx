import { useIsFocused } from 'expo-router';
import { type Ref, useEffect, useRef, useState } from 'react';
import { Pressable, type View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { restoreWebModalFocus } from '@/platform/modal/webModalFocus';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopDialogButtons } from '@/ui/desktop/DesktopDialogButtons';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { focusRing } from '@/ui/desktop/focusRing';
import type { ListItemActionsProps } from '@/ui/list/listItemActionsProps';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useLatest } from '@/ui/useLatest';
import { DesktopMenu } from './DesktopMenu';
import { desktopListMenuPosition } from './menuRules';

/** A small menu beside a row of a list. A dialog asks for confirmation before anything is deleted. */
export function DesktopListItemActions({ visible, ...props }: ListItemActionsProps) {
  const { anchorRef, mode } = props;
  useEffect(() => {
    if (!visible) return;
    return () => {
      requestAnimationFrame(() => restoreWebModalFocus(anchorRef?.current));
    };
  }, [visible, anchorRef]);
  return visible ? <OpenActions key={mode} {...props} /> : null;
}

function OpenActions(props: Omit<ListItemActionsProps, 'visible'>) {
  const { mode, title, pinLabel, deleteLabel, anchorRef, onClose, onTogglePin } = props;
  const styles = useStyles();
  const [confirming, setConfirming] = useState(mode === 'delete');
  if (confirming) return <Confirmation {...props} />;

  const pin =
    pinLabel && onTogglePin
      ? [
          {
            label: pinLabel,
            onSelect: () => {
              onClose();
              onTogglePin();
            },
          },
        ]
      : [];
  return (
    <DesktopMenu
      label={title}
      heading={
        <Text numberOfLines={2} step="desktop.metadata" tone="secondary" style={styles.heading}>
          {title}
        </Text>
      }
      items={[
        ...pin,
        { label: deleteLabel, destructive: true, onSelect: () => setConfirming(true) },
      ]}
      estimatedSize={{ width: menuWidth, height: 128 }}
      place={(viewport, menu) => {
        const anchor = anchorRef?.current;
        return anchor instanceof HTMLElement
          ? desktopListMenuPosition(anchor.getBoundingClientRect(), viewport, menu)
          : { left: 8, top: 48 };
      }}
      style={styles.menu}
      showsFocusRing
      onClose={onClose}
    />
  );
}

function Confirmation({
  deleteConfirmTitle,
  deleteLabel,
  describeDeletion,
  cancelLabel,
  anchorRef,
  onClose,
  onDelete,
}: Omit<ListItemActionsProps, 'visible'>) {
  const styles = useStyles();
  const cancelButton = useRef<View>(null);
  const describe = useLatest(describeDeletion);
  const [message, setMessage] = useState<string | null>(null);
  useEffect(() => {
    void describe()().then(setMessage);
  }, [describe]);
  const isInFront = useIsFocused();
  // The person may leave the page before the text is ready.
  if (message === null || !isInFront) return null;
  return (
    <DesktopDialog
      title={deleteConfirmTitle ?? deleteLabel}
      onClose={onClose}
      initialFocusRef={cancelButton}
      returnFocusRef={anchorRef}
    >
      <Text step="desktop.body">{visibleSentence(message)}</Text>
      <DesktopDialogButtons style={styles.buttons}>
        <DialogButton ref={cancelButton} label={cancelLabel} onPress={onClose} />
        <DialogButton
          label={deleteLabel}
          destructive
          onPress={() => {
            onClose();
            onDelete();
          }}
        />
      </DesktopDialogButtons>
    </DesktopDialog>
  );
}

interface DialogButtonProps {
  ref?: Ref<View>;
  label: string;
  destructive?: boolean;
  onPress: () => void;
}

function DialogButton({ ref, label, destructive = false, onPress }: DialogButtonProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <Pressable
      ref={ref}
      role="button"
      onPress={onPress}
      style={(state) => [styles.button, focusRing(state, colors.brand)]}
    >
      <Text step="desktop.control" tone={destructive ? 'error' : 'primary'}>
        {label}
      </Text>
    </Pressable>
  );
}

const menuWidth = 240;

const useStyles = themedStyles((colors) => ({
  menu: { width: menuWidth },
  heading: { paddingHorizontal: 10, paddingVertical: 6 },
  buttons: { marginTop: 20 },
  button: {
    minHeight: desktopControlMetrics.standardControlHeight,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: desktopControlMetrics.radiusControl,
    backgroundColor: colors.surfaceHover,
  },
}));
