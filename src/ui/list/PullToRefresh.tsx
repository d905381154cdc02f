import { PullControl } from '@/platform/pullToRefresh';
import type { PullControlProps } from '@/platform/pullToRefresh/types';
import { useTheme } from '@/ui/theme/theme';

/** The `refreshControl` of a list, or of a `Screen`'s `scrollProps`. */
export function PullToRefresh(props: Omit<PullControlProps, 'color' | 'backgroundColor'>) {
  const { colors } = useTheme();
  return <PullControl {...props} color={colors.brand} backgroundColor={colors.groupedSurface} />;
}
