/** "menu" is a button with a popover, "status" only a label, and "hidden" nothing. */
export type DesktopContextControlMode = 'menu' | 'status' | 'hidden';

export interface DesktopModelControlState {
  visible: boolean;
  canSwitch: boolean;
}

export function resolveDesktopModelControl(session: {
  modelCount: number;
  configuredModelId: string | null | undefined;
  /** Whether the session can use the model of its named agent, which is one more choice. */
  canFollowAgentModel: boolean;
  /** Whether the session is a manager. A manager's model can't be changed here. */
  manager: boolean;
}): DesktopModelControlState {
  const { modelCount, configuredModelId, canFollowAgentModel, manager } = session;
  const visible = modelCount > 0 || !!configuredModelId?.trim();
  return {
    visible,
    canSwitch: visible && !manager && modelCount + Number(canFollowAgentModel) > 1,
  };
}

export function resolveDesktopContextControlMode(control: {
  visible: boolean;
  optionCount: number;
}): DesktopContextControlMode {
  if (!control.visible) return 'hidden';
  return control.optionCount > 1 ? 'menu' : 'status';
}

/** Whether the menu is open after a click on its button. */
export const toggleDesktopContextMenu = (
  open: boolean,
  mode: DesktopContextControlMode,
  busy = false,
): boolean => !open && mode === 'menu' && !busy;

export function filterDesktopModels<
  Model extends { id: string; name: string; description?: string | null },
>(models: readonly Model[], query: string): readonly Model[] {
  const wanted = query.trim().toLocaleLowerCase();
  if (!wanted) return models;
  return models.filter(({ id, name, description }) =>
    `${id} ${name} ${description ?? ''}`.toLocaleLowerCase().includes(wanted),
  );
}
