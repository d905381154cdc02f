/*
 * Draws the toolbar's controls for the model and the reasoning effort. Each has a mode that
 * decides whether it is a plain label, a button with a menu, or absent. The model menu's open
 * state lives in `sessionActions`, the effort menu's in this component, and opening either one
 * closes the other. An open menu catches clicks meant for the other button, so its `onClose`
 * receives the click and passes it on if it hit that button.
 */
import { memo, type RefObject, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { View } from 'react-native';
import type { Chat } from '@/chat/chat';
import type { ReasoningEffortChoice } from '@/chat/composer/reasoningEffortChoice';
import { useReasoningEffortPreference } from '@/chat/composer/useReasoningEffortPreference';
import { modelChoices } from '@/chat/session/modelChoices';
import { useModelState } from '@/ui/useModel';
import {
  resolveDesktopContextControlMode,
  resolveDesktopModelControl,
  toggleDesktopContextMenu,
} from './contextControlRules';
import { DesktopContextButton, DesktopContextStatus } from './DesktopContextButton';
import { DesktopContextPopover, MenuRow } from './DesktopContextPopover';
import { DesktopModelMenu } from './DesktopModelMenu';

/** The menus for the model and its reasoning effort. They are not drawn again while the person types. */
export const DesktopChatContextControls = memo(ContextControls);

function ContextControls({ chat }: { chat: Chat }) {
  const { t } = useTranslation();
  const { sessionActions } = chat;
  const facts = useModelState(chat);
  const { showModelSelector, modelSelectorBusy } = useModelState(sessionActions);
  const effort = useReasoningEffortPreference(facts);
  const [effortOpen, setEffortOpen] = useState(false);
  const modelButton = useRef<View>(null);
  const effortButton = useRef<View>(null);

  const { visible, canSwitch } = resolveDesktopModelControl({
    modelCount: modelChoices(facts).choices.length,
    configuredModelId: facts.modelId,
    canFollowAgentModel: !!facts.agentIdentityId,
    manager: facts.isManager,
  });
  // Any number above 1 gives a menu. `canSwitch` has already counted the models.
  const modelMode = resolveDesktopContextControlMode({ visible, optionCount: canSwitch ? 2 : 1 });
  // Without an `effort` the control is not visible and counts 0 options, so neither a label nor a
  // button is drawn.
  const effortMode = resolveDesktopContextControlMode({
    visible: !!effort,
    optionCount: effort?.efforts.length ?? 0,
  });

  // A menu that has lost its choices is closed. Otherwise it would reopen by itself when the choices
  // return.
  useEffect(() => {
    // This state belongs to another object, so it is changed in an effect, after drawing, and not
    // during it.
    if (modelMode !== 'menu') sessionActions.closeModelSelector();
  }, [modelMode, sessionActions]);
  // React lets a component set its own state while drawing and then draws it again at once. The
  // second time `effortOpen` is false, so this does not loop.
  if (effortOpen && effortMode !== 'menu') setEffortOpen(false);

  function toggleModels(): void {
    setEffortOpen(false);
    // The function returns the next state, not the current one: true opens the menu, false closes
    // it.
    if (toggleDesktopContextMenu(showModelSelector, modelMode, modelSelectorBusy)) {
      sessionActions.openModelSelector();
    } else sessionActions.closeModelSelector();
  }
  function toggleEfforts(): void {
    sessionActions.closeModelSelector();
    setEffortOpen(toggleDesktopContextMenu(effortOpen, effortMode));
  }

  // Shared by the label and the button, so the control keeps its text and test ID when its mode
  // changes.
  const model = { label: facts.modelLabel || t('model'), testID: 'desktop-model' };
  return (
    <>
      {modelMode === 'status' && <DesktopContextStatus {...model} />}
      {modelMode === 'menu' && (
        <DesktopContextButton
          {...model}
          accessibilityLabel={t('model_selector_title')}
          expanded={showModelSelector}
          onPress={toggleModels}
          buttonRef={modelButton}
        />
      )}
      {modelMode === 'menu' && showModelSelector && (
        <DesktopModelMenu
          chat={chat}
          buttonRef={modelButton}
          onClose={(press) => {
            sessionActions.closeModelSelector();
            // Lets one click close this menu and open the other. Without it, the person would have
            // to click twice.
            if (isOn(effortButton, press)) toggleEfforts();
          }}
        />
      )}
      {effort && effortMode === 'status' && (
        <DesktopContextStatus label={effort.label} testID="desktop-effort" />
      )}
      {effort && effortMode === 'menu' && (
        <DesktopContextButton
          label={effort.label}
          accessibilityLabel={t('reasoning_effort')}
          expanded={effortOpen}
          onPress={toggleEfforts}
          buttonRef={effortButton}
          testID="desktop-effort"
        />
      )}
      {effort && effortOpen && (
        <EffortMenu
          effort={effort}
          buttonRef={effortButton}
          onClose={(press) => {
            setEffortOpen(false);
            if (isOn(modelButton, press)) toggleModels();
          }}
        />
      )}
    </>
  );
}

/**
 * Whether a click was on the button. An open menu has an invisible layer over the whole window, which
 * receives all clicks, also those on the other menu's button.
 */
function isOn(button: RefObject<View | null>, press?: MouseEvent): boolean {
  // The ref is empty while the other control is absent or only a label. Then nothing was hit.
  const box = (button.current as unknown as HTMLElement | null)?.getBoundingClientRect();
  if (!box || !press) return false;
  const { clientX: x, clientY: y } = press;
  // The edges count as inside. For a button from 100 to 180 across and 700 to 728 down, a click at
  // 180, 728 is a hit and one at 181, 728 is not.
  return x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;
}

interface EffortMenuProps {
  effort: ReasoningEffortChoice;
  buttonRef: RefObject<View | null>;
  /**
   * `press` is missing when the menu closes for another reason than a click outside, such as a
   * choice. `isOn` then returns false, and the other menu stays closed.
   */
  onClose(press?: MouseEvent): void;
}

/**
 * `popover` holds the button's ref and `onClose`, which go to the popover unchanged. An effort
 * without a name is listed by its ID.
 */
function EffortMenu({ effort: { effort, efforts, choose }, ...popover }: EffortMenuProps) {
  const { t } = useTranslation();
  return (
    <DesktopContextPopover
      {...popover}
      label={t('reasoning_effort')}
      width={220}
      estimatedHeight={240}
      testID="desktop-effort-menu"
    >
      {efforts.map(({ id, name }) => (
        <MenuRow
          key={id}
          label={name || id}
          selected={id === effort}
          onPress={() => {
            choose(id);
            // Passes no click, so that choosing an effort cannot open the model menu.
            popover.onClose();
          }}
          testID={`desktop-effort-${id}`}
        />
      ))}
    </DesktopContextPopover>
  );
}
