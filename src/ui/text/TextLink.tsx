import { Link } from 'expo-router';
import type { TextProps } from 'react-native';
import { openUrl } from '@/platform/openUrl';
import { useTheme } from '@/ui/theme/theme';

interface Props extends Pick<TextProps, 'style' | 'aria-label' | 'testID'> {
  url: string;
  label: string;
  /** Is asked first: true when it has opened the address inside the app. */
  follow?: (url: string) => boolean;
}

/** Words that lead out of the app. A real link, which a keyboard can follow too. */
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
