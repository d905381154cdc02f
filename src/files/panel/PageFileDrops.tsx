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
 * For a page that takes files from outside. Where several parts of it want what is dropped on one
 * place, the one that was mounted last gets it; a part without a target wants every place. What is
 * dragged shows where it would go.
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
