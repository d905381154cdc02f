import { Link } from 'expo-router';
import type { TextProps } from 'react-native';
import { openUrl } from '@/platform/openUrl';
import { useTheme } from '@/ui/theme/theme';

interface Props extends Pick<TextProps, 'style' | 'aria-label' | 'testID'> {
  url: string;
  label: string;
  /**
   * Called when the link is pressed. If `follow` returns true, it has opened the address inside the app,
   * and nothing else happens.
   */
  follow?: (url: string) => boolean;
}

/** A link out of the app. It is a real link element, so that it also works with the keyboard. */
export function TextLink({ url, label, follow, style, ...text }: Props) {
  const { colors } = useTheme();
  return (
    <Link
      {...text}
      href={url}
      onPress={(event) => {
        event.preventDefault();
        if (!follow?.(url)) openUrl(url).catch(() => {});
      }}
      style={[{ color: colors.brand }, style]}
    >
      {label}
    </Link>
  );
}
