import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import { desktopChatFoot } from '@/ui/desktop/workspaceMetrics';
import { Icon } from '@/ui/Icon';
import { AccessibleButton, type AccessibleButtonProps } from '@/ui/input/AccessibleButton';
import { useTooltip } from '@/ui/input/useTooltip';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useSettled } from '@/ui/time/useSettled';

interface Card {
  id: string;
  /** The message's text, cut to one line. */
  text: string;
  fullText: string;
  /** Whether the card can be deleted and moved to the front. True by default. */
  canDelete?: boolean;
  canPromote?: boolean;
}

interface QueuedMessagePanelProps {
  messages: readonly Card[];
  /** The ids of the cards that still wait on the phone. */
  localPendingIds?: ReadonlySet<string>;
  /** The action that is under way; the whole panel waits for it. */
  action?: { id: string; kind: 'delete' | 'promote' } | null;
  actionFailed: boolean;
  onDelete(id: string): void;
  onPromote(id: string): void;
  desktop?: boolean;
  /** Called before a sheet with a message's whole text covers the screen. */
  onCover(): void;
}

/** The messages that the agent has not begun with, above the composer. */
export function QueuedMessagePanel(props: QueuedMessagePanelProps) {
  const { messages } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const { typography } = useChatFontSize();
  const [chosenId, setChosenId] = useState<string | null>(null);
  const chosenRow = useRef<View>(null);
  const chosen = messages.find(({ id }) => id === chosenId);
  // A card that has disappeared may come back. Its sheet must not open again by itself.
  if (chosenId && !chosen) setChosenId(null);
  const ids = messages.map(({ id }) => id);
  const isSettled = useSettled(ids.join());
  const list = useRef<ScrollView>(null);
  const idsBefore = useRef<string[]>([]);
  useEffect(() => {
    const [first = ''] = idsBefore.current;
    const last = idsBefore.current.at(-1);
    idsBefore.current = ids;
    // A message that was moved to the front, or added at the end, stays in view.
    if (ids.indexOf(first) > 0) list.current?.scrollTo({ y: 0, animated: false });
    else if (ids.at(-1) !== last) list.current?.scrollToEnd({ animated: false });
  });

  const open = (id: string, row: View | null) => {
    props.onCover();
    chosenRow.current = row;
    setChosenId(id);
  };

  return (
    <>
      {messages.length > 0 && (
        <View style={[styles.panel, props.desktop && desktopChatFoot]} testID="queue-panel">
          <ErrorLine text={props.actionFailed ? t('queue_action_failed') : null} />
          <ScrollView
            ref={list}
            persistentScrollbar
            keyboardShouldPersistTaps="handled"
            style={styles.list}
            contentContainerStyle={styles.rows}
          >
            {messages.map((card) => (
              <QueuedRow key={card.id} {...props} card={card} isSettled={isSettled} onOpen={open} />
            ))}
          </ScrollView>
        </View>
      )}
      <BottomSheet
        isOpen={!!chosen}
        onClose={() => setChosenId(null)}
        title={t('queue_full_message_title')}
        closeButtonStyle="icon"
        preferDialogOnWeb
        avoidKeyboard={false}
        returnFocusRef={chosenRow}
      >
        <Text selectable style={[typography.body, styles.fullText]} testID="queue-full-text">
          {chosen?.fullText}
        </Text>
      </BottomSheet>
    </>
  );
}

interface RowProps extends QueuedMessagePanelProps {
  card: Card;
  /**
   * False for a moment after the rows have moved. This row may have moved to the place of a row that was just
   * pressed, and a double tap must not act on both.
   */
  isSettled: boolean;
  onOpen(id: string, row: View | null): void;
}

function QueuedRow({ card, action, isSettled, ...panel }: RowProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { typography } = useChatFontSize();
  const textControl = useRef<View>(null);
  const waitsHere = panel.localPendingIds?.has(card.id);
  const running = action?.id === card.id ? action.kind : null;
  const summary = [...card.text].slice(0, 32).join('');

  return (
    <View style={styles.row} testID="queue-card">
      {waitsHere || card.canDelete !== false ? (
        <QueueButton
          kind="delete"
          accessibilityLabel={t('queue_delete_with_summary', { summary })}
          busy={running === 'delete'}
          waits={!!action}
          disabled={!isSettled}
          onPress={() => panel.onDelete(card.id)}
        />
      ) : (
        <View style={styles.square} />
      )}
      <Pressable
        ref={textControl}
        role="button"
        accessibilityLabel={t('queue_view_full_message')}
        onPress={() => panel.onOpen(card.id, textControl.current)}
        style={({ pressed }) => [styles.text, pressed && styles.textPressed]}
        testID="queue-text"
      >
        <Text numberOfLines={1} style={typography.body}>
          {card.text}
        </Text>
      </Pressable>
      {!waitsHere && card.canPromote !== false ? (
        <QueueButton
          kind="promote"
          accessibilityLabel={t('send')}
          busy={running === 'promote'}
          waits={!!action}
          disabled={!isSettled}
          onPress={() => panel.onPromote(card.id)}
        />
      ) : (
        <View
          accessible
          role="img"
          aria-label={t('chat_waiting_to_send')}
          style={styles.square}
          testID="queue-waiting"
        >
          <Icon name="time-outline" size={17} tone="secondary" />
        </View>
      )}
    </View>
  );
}

const MARKS = {
  delete: { name: 'trash-outline', tone: 'secondary' },
  promote: { name: 'arrow-up', tone: 'brand' },
} as const;

interface QueueButtonProps extends AccessibleButtonProps {
  accessibilityLabel: string;
  kind: keyof typeof MARKS;
  /** Whether the button is disabled because an action is under way. */
  waits: boolean;
}

function QueueButton({ kind, waits, ...button }: QueueButtonProps) {
  const styles = useStyles();
  const mark = MARKS[kind];
  const target = useTooltip(button.accessibilityLabel);
  return (
    <AccessibleButton
      {...button}
      ref={target}
      disabled={waits || button.disabled}
      style={({ pressed }) => [styles.square, (pressed || waits) && styles.dimmed]}
      testID={`queue-${kind}`}
    >
      {button.busy ? <Spinner aria-hidden tone={mark.tone} /> : <Icon {...mark} size={18} />}
    </AccessibleButton>
  );
}

const useStyles = themedStyles((colors) => ({
  panel: {
    // Above a keyboard the panel shrinks, or it would push the composer out of sight.
    flexShrink: 1,
    width: '100%',
    maxWidth: 860,
    alignSelf: 'center',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 4,
  },
  list: { maxHeight: 174 },
  rows: { gap: 8 },
  row: {
    minHeight: 50,
    flexDirection: 'row',
    alignItems: 'center',
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 12,
    borderColor: colors.border,
    backgroundColor: colors.surfaceHover,
  },
  square: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  dimmed: { opacity: 0.45 },
  text: { flex: 1, alignSelf: 'stretch', justifyContent: 'center' },
  textPressed: { opacity: 0.65 },
  fullText: { paddingTop: 16 },
}));
