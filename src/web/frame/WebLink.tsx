import { router } from 'expo-router';
import { Pressable, type PressableProps } from 'react-native';

interface Props extends Omit<PressableProps, 'onPress'> {
  /** A path of ours, or any other address. */
  href: string;
  /** In place of leading there; the address still says where it is. */
  onFollow?(): void;
  'aria-current'?: 'location';
}

/** A true link of a page: it has an address to copy, and opens in a tab of its own when asked to. */
export function WebLink({ href, onFollow, ...props }: Props) {
  const follow = onFollow ?? (href.startsWith('/') ? () => router.push(href) : undefined);
  // The types know only what a phone has.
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
          if (ctrlKey || metaKey || shiftKey) return;
          event.preventDefault();
          follow();
        })
      }
    />
  );
}
