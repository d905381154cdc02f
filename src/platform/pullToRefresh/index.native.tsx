import { RefreshControl } from 'react-native';
import type { PullControlProps } from './types';

export function PullControl({ color, backgroundColor, ...control }: PullControlProps) {
  return (
    <RefreshControl
      {...control}
      tintColor={color}
      colors={[color]}
      progressBackgroundColor={backgroundColor}
    />
  );
}
