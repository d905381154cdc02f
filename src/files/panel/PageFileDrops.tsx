import { type ContextType, type ReactNode, useEffect, useState } from 'react';
import { View } from 'react-native';
import { followFileDrops } from '@/platform/fileDrop';
import { themedStyles } from '@/ui/theme/themedStyles';
import { withOpacity } from '@/ui/theme/withOpacity';
import { type FileDropHandlers, FileDropWatcher, passFiles } from './useDesktopFileDrop';

type Watch = NonNullable<ContextType<typeof FileDropWatcher>>;

interface DropArea {
  target: Parameters<Watch>[0];
  handlers(): FileDropHandlers;
}

const elementOf = ({ target }: DropArea) =>
  target?.current as unknown as Element | null | undefined;

/**
 * Passes dropped files to a component on the page that uses `useDesktopFileDrop`. The component takes files
 * that are dropped on its `target` or, without a target, anywhere on the page. If several components take the
 * files, the one that was mounted last gets them. Its area is highlighted during the drag.
 */
export function PageFileDrops({ children }: { children: ReactNode }) {
  const styles = useStyles();
  const [areas] = useState(() => new Set<DropArea>());
  const [hovered, setHovered] = useState<DropArea | null>(null);
  const [watch] = useState(
    (): Watch => (target, handlers) => {
      const area = { target, handlers };
      areas.add(area);
      return () => void areas.delete(area);
    },
  );
  useEffect(() => {
    const areaAt = (place: Node) =>
      [...areas].findLast((area) => !area.target || elementOf(area)?.contains(place));
    return followFileDrops({
      isWanted: (place) => areaAt(place) !== undefined,
      onHover: (place) => setHovered((place && areaAt(place)) ?? null),
      onDrop(drop, place) {
        const area = areaAt(place);
        if (area) passFiles(drop, area.handlers());
      },
    });
  }, [areas]);
  return (
    <FileDropWatcher value={watch}>
      {children}
      {hovered && (
        <View style={[styles.place, boundsOf(elementOf(hovered))]} testID="file-drop-place" />
      )}
    </FileDropWatcher>
  );
}

function boundsOf(element: Element | null | undefined) {
  if (!element) return { inset: 0 };
  const { left, top, width, height } = element.getBoundingClientRect();
  return { left, top, width, height };
}

const useStyles = themedStyles((colors) => ({
  place: {
    position: 'fixed' as 'absolute',
    pointerEvents: 'none',
    borderWidth: 2,
    borderColor: colors.brand,
    backgroundColor: withOpacity(colors.brand, 0.06),
  },
}));
