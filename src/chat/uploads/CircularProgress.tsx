import { StyleSheet } from 'react-native';
import Svg, { Circle } from 'react-native-svg';
import { fixedColors } from '@/ui/theme/fixedColors';

const STROKE = 2.5;

interface Props {
  progress: number;
  size: number;
  color: string;
}

/** A ring on a picture that fills clockwise from the top. */
export function CircularProgress({ progress, size, color }: Props) {
  const r = (size - STROKE) / 2;
  const ring = { cx: size / 2, cy: size / 2, r, strokeWidth: STROKE, fill: 'none' };
  const circumference = 2 * Math.PI * r;
  return (
    <Svg width={size} height={size} style={styles.fromTheTop} aria-hidden>
      <Circle {...ring} stroke={fixedColors.onColor} strokeOpacity={0.3} />
      <Circle
        {...ring}
        stroke={color}
        strokeLinecap="round"
        strokeDasharray={circumference}
        strokeDashoffset={circumference * (1 - Math.min(progress, 1))}
      />
    </Svg>
  );
}

const styles = StyleSheet.create({ fromTheTop: { transform: [{ rotate: '-90deg' }] } });
