import { useCallback, useMemo, useState } from 'react';

export interface DesktopContextMenuAnchor {
  x: number;
  y: number;
  /** Gets the focus when the menu closes. */
  trigger: HTMLElement;
}

interface TriggerEvent {
  currentTarget: unknown;
  preventDefault(): void;
  stopPropagation(): void;
}

interface PointerTriggerEvent extends TriggerEvent {
  clientX: number;
  clientY: number;
}

interface KeyTriggerEvent extends TriggerEvent {
  key: string;
  shiftKey: boolean;
}

/** Opens a menu at the pointer, or below the trigger when it is opened with the keyboard. */
export function useDesktopContextMenu() {
  const [anchor, setAnchor] = useState<DesktopContextMenuAnchor | null>(null);
  const close = useCallback(() => setAnchor(null), []);
  const openFromElement = useCallback((trigger: HTMLElement) => {
    const { left, bottom } = trigger.getBoundingClientRect();
    setAnchor({ x: left, y: bottom, trigger });
  }, []);

  const bindings = useMemo(() => {
    const take = (event: TriggerEvent): HTMLElement => {
      event.preventDefault();
      event.stopPropagation();
      return event.currentTarget as HTMLElement;
    };
    return {
      'aria-haspopup': 'menu' as const,
      onContextMenu: (event: PointerTriggerEvent) =>
        setAnchor({ x: event.clientX, y: event.clientY, trigger: take(event) }),
      onKeyDown: (event: KeyTriggerEvent) => {
        if (event.key !== 'ContextMenu' && !(event.shiftKey && event.key === 'F10')) return;
        const trigger = take(event);
        const { left, bottom } = trigger.getBoundingClientRect();
        setAnchor({ x: left + 8, y: bottom, trigger });
      },
    };
  }, []);

  return { anchor, close, openFromElement, bindings };
}
