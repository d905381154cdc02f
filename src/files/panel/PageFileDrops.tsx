import { type ContextType, type ReactNode, useEffect, useState } from 'react';
import { View } from 'react-native';
import { followFileDrops } from '@/platform/fileDrop';
import { themedStyles } from '@/ui/theme/themedStyles';
import { withOpacity } from '@/ui/theme/withOpacity';
import { type FileDropHandlers, FileDropWatcher, handOver } from './useDesktopFileDrop';

type Watch = NonNullable<ContextType<typeof FileDropWatcher>>;

interface Taker {
  target: Parameters<Watch>[0];
  handlers(): FileDropHandlers;
}

const elementOf = ({ target }: Taker) => target?.current as unknown as Element | null | undefined;

/**
 * Passes files that are dropped on a page to the part that takes them. A part without a target takes
 * them anywhere on the page. If several parts take files at the same place, the last mounted one gets
 * them. While files are dragged, that part is highlighted.
 */
export function PageFileDrops({ children }: { children: ReactNode }) {
  const styles = useStyles();
  const [takers] = useState(() => new Set<Taker>());
  const [hovered, setHovered] = useState<Taker | null>(null);
  const [watch] = useState(
    (): Watch => (target, handlers) => {
      const taker = { target, handlers };
      takers.add(taker);
      return () => void takers.delete(taker);
    },
  );
  useEffect(() => {
    const takerAt = (place: Node) =>
      [...takers].findLast((taker) => !taker.target || elementOf(taker)?.contains(place));
    return followFileDrops({
      isWanted: (place) => takerAt(place) !== undefined,
      onHover: (place) => setHovered((place && takerAt(place)) ?? null),
      onDrop(drop, place) {
        const taker = takerAt(place);
        if (taker) handOver(drop, taker.handlers());
      },
    });
  }, [takers]);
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
