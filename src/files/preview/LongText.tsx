import { memo, type ReactNode, useEffect, useState } from 'react';
import { ScrollView, View, type ViewStyle } from 'react-native';
import { deepEqual } from '@/model/value/deepEqual';
import { runtimePlatform } from '@/platform/os';
import { LongList, type LongListProps } from '@/ui/list/LongList';

interface Props<Item> extends Pick<LongListProps<Item>, 'contentContainerStyle' | 'testID'> {
  data: readonly Item[];
  /** With another function, everything is drawn again. */
  renderItem: LongListProps<Item>['renderItem'];
}

/**
 * The pieces of a long text. A phone draws only those in and near the view. A browser draws all of them, because it
 * can select, copy and find only what is drawn.
 */
export const LongText = runtimePlatform === 'web' ? WholeText : LongList;

const GROUP = 16;

/** Draws one group of pieces after the other, so that the app can be used meanwhile. */
function WholeText<Item>({ data, renderItem, ...view }: Props<Item>) {
  const count = Math.ceil(data.length / GROUP);
  const [drawn, setDrawn] = useState(2);
  useEffect(() => {
    if (drawn >= count) return;
    const timer = setTimeout(() => setDrawn(drawn + 1));
    return () => clearTimeout(timer);
  }, [drawn, count]);
  return (
    <ScrollView {...view}>
      <View style={column}>
        {Array.from({ length: Math.min(drawn, count) }, (_, group) => {
          const first = group * GROUP;
          const items = data.slice(first, first + GROUP);
          return <Group key={group} items={items} renderItem={renderItem} first={first} />;
        })}
      </View>
    </ScrollView>
  );
}

/** With each new group, the usual flexible layout would measure all groups again. */
const column = { display: 'block' } as unknown as ViewStyle;

interface GroupProps<Item> extends Pick<Props<Item>, 'renderItem'> {
  items: readonly Item[];
  first: number;
}

/** If the file changes, only the changed groups are drawn again. */
const Group = memo(
  ({ items, renderItem, first }: GroupProps<unknown>) => (
    <View>
      {items.map((item, at) => (
        <View key={at}>{renderItem?.({ item, index: first + at, target: 'Cell' })}</View>
      ))}
    </View>
  ),
  deepEqual,
) as <Item>(props: GroupProps<Item>) => ReactNode;
