import { useCallback, useState } from 'react';
import { type Text as NativeText, StyleSheet } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { runtimePlatform } from '@/platform/os';
import { Text, type TextProps } from '@/ui/Text';
import { cutMiddle } from './cutMiddle';

type Props = TextProps & { children: string };

/**
 * One line that is shortened in the middle. For the names in a list, which often differ only at their ends.
 */
export function MiddleEllipsisText({ children, ...text }: Props) {
  const Line = runtimePlatform === 'web' ? BrowserLine : Text;
  return (
    <Line {...text} numberOfLines={1} ellipsizeMode="middle">
      {visibleName(children)}
    </Line>
  );
}

/**
 * A browser can shorten a line only at its end. Therefore the whole name is transparent, and the shortened
 * name is drawn on top of it. The whole name is still there to be measured, copied, and read out by screen
 * readers.
 */
function BrowserLine({ children: name, style, tone = 'primary', ...text }: Props) {
  const [shown, setShown] = useState(name);
  const measureRef = useCallback(
    (line: NativeText | null) => {
      const element = line as unknown as HTMLElement | null;
      if (!element) return;
      const measure = () => setShown(cutMiddle(name, fitsInto(element)));
      measure();
      const observer = new ResizeObserver(measure);
      observer.observe(element);
      return () => observer.disconnect();
    },
    [name],
  );
  const isCut = shown !== name;
  return (
    <Text {...text} ref={measureRef} tone={tone} style={[style, isCut && styles.unseen]}>
      {name}
      {isCut && (
        <Text aria-hidden selectable={false} tone={tone} style={styles.drawn}>
          {shown}
        </Text>
      )}
    </Text>
  );
}

let canvas: CanvasRenderingContext2D | null = null;

function fitsInto(element: HTMLElement): (text: string) => boolean {
  const { width } = element.getBoundingClientRect();
  const { fontWeight, fontSize, fontFamily } = getComputedStyle(element);
  canvas ??= document.createElement('canvas').getContext('2d');
  if (canvas) canvas.font = `${fontWeight} ${fontSize} ${fontFamily}`;
  // The measured width of the element is rounded, so a tenth of a pixel more still fits.
  return (text) => !canvas || canvas.measureText(text).width <= width + 0.1;
}

const styles = StyleSheet.create({
  unseen: { color: 'transparent' },
  drawn: { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' },
});
