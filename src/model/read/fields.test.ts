import fc from 'fast-check';
import { expect, test } from 'vitest';
import * as read from './fields';

interface Item {
  id: string;
  title?: string;
  tags: string[];
  mark?: { isRed?: boolean } | null;
}

const newReader = () =>
  read.record<Item>({
    id: read.id,
    title: read.text,
    tags: read.listOrEmpty(read.text),
    mark: read.nullable(read.record<{ isRed?: boolean }>({ isRed: read.flag })),
  });

const item = fc.record(
  {
    id: fc.constantFrom('a', 'b', null),
    title: fc.constantFrom('A', 'B', 1),
    tags: fc.constantFrom(['x'], ['x', 1], null),
    mark: fc.constantFrom({ isRed: true }, { isRed: 1 }, {}, null),
  },
  { requiredKeys: [] },
);

test('a reader returns the same record whatever it has read before, and no two records share an object', () => {
  fc.assert(
    fc.property(fc.array(item), (items) => {
      const readItem = newReader();
      const alone = items.map((each) => newReader()(each));
      const inTurn = items.map((each) => {
        const one = readItem(each);
        const kept = structuredClone(one);
        one?.tags.push('changed');
        if (one?.mark) one.mark.isRed = false;
        return kept;
      });
      expect(inTurn).toStrictEqual(alone);
    }),
  );
});
