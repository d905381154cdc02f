import Svg, { Circle, Path } from 'react-native-svg';

export type ActionIconName = 'back' | 'add' | 'more';

const strokes = { back: 'M15 5 L8 12 L15 19', add: 'M12 4 V20 M4 12 H20' };

/** The three icons of the page header. Their lines are a little thinner than those of the other icons. */
export function ActionIcon({
  name,
  size = 24,
  color,
}: {
  name: ActionIconName;
  size?: number;
  color: string;
}) {
  return (
    <Svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      pointerEvents="none"
      aria-hidden
    >
      {name === 'more' ? (
        [5, 12, 19].map((x) => <Circle key={x} cx={x} cy={12} r={1.4} fill={color} />)
      ) : (
        <Path
          d={strokes[name]}
          stroke={color}
          strokeWidth={1.6}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      )}
    </Svg>
  );
}
