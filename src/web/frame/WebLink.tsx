import { router } from 'expo-router';
import { Pressable, type PressableProps } from 'react-native';

interface Props extends Omit<PressableProps, 'onPress'> {
  /** A path of this app or any other address. */
  href: string;
  /** Called instead of opening the address. The address can still be copied. */
  onFollow?(): void;
  'aria-current'?: 'location';
}

/** A real HTML link: its address can be copied, and it can be opened in a new tab. */
export function WebLink({ href, onFollow, ...props }: Props) {
  const follow = onFollow ?? (href.startsWith('/') ? () => router.push(href) : undefined);
  // React Native's types don't know `href`.
  const anchor = { href } as object;
  return (
    <Pressable
      {...props}
      {...anchor}
      role="link"
      onPress={
        follow &&
        ((event) => {
          const { ctrlKey, metaKey, shiftKey } = event as unknown as MouseEvent;
          // With these keys, the browser itself opens the address in a new tab or window.
          if (ctrlKey || metaKey || shiftKey) return;
          event.preventDefault();
          follow();
        })
      }
    />
  );
}
