import { memo, type ReactNode, useDeferredValue, useEffect, useState } from 'react';
import { ScrollView, View, type ViewStyle } from 'react-native';
import { runtimePlatform } from '@/platform/os';
import { LongList, type LongListProps } from '@/ui/list/LongList';

interface Props<Item>
  extends Pick<LongListProps<Item>, 'renderItem' | 'contentContainerStyle' | 'testID'> {
  data: readonly Item[];
}

/**
 * The pieces of a long text. A phone draws only those in and near the view. A browser draws all of them, because it
 * can select, copy and find only what is drawn.
 */
export const LongText = runtimePlatform === 'web' ? WholeText : LongList;

const GROUP = 16;

/** Draws one group of pieces after the other, so that the app can be used meanwhile. */
function WholeText<Item>({ data: newest, renderItem, ...view }: Props<Item>) {
  // If the file changes, React draws the new version in the background.
  const data = useDeferredValue(newest);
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
        {Array.from({ length: Math.min(drawn, count) }, (_, group) => (
          <Group key={group} data={data} renderItem={renderItem} first={group * GROUP} />
        ))}
      </View>
    </ScrollView>
  );
}

/** With each new group, the usual flexible layout would measure all groups again. */
const column = { display: 'block' } as unknown as ViewStyle;

interface GroupProps<Item> extends Pick<Props<Item>, 'data' | 'renderItem'> {
  first: number;
}

const Group = memo(({ data, renderItem, first }: GroupProps<unknown>) => (
  <View>
    {data.slice(first, first + GROUP).map((item, at) => (
      <View key={at}>{renderItem?.({ item, index: first + at, target: 'Cell' })}</View>
    ))}
  </View>
)) as <Item>(props: GroupProps<Item>) => ReactNode;
