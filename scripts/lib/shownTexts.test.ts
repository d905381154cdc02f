import { expect, test } from 'vitest';
import { findNamedKeys } from './shownTexts.mjs';

test('a bundle contains the texts whose keys its code names or composes', () => {
  const isNamed = findNamedKeys([
    "const labels = { open: 'file_open' };",
    `t(\`call_status_\${state}\`); t('files', { count });`,
    `label = \`\${name}, \${t(\`share_\${kind}_title\`)}\`;`,
    // Neither of these lines uses the key of a text.
    `const file = \`\${name}_\${part}.txt\`; log(\`took \${ms}ms\`);`,
  ]);
  const kept = ['file_open', 'call_status_busy', 'share_room_title', 'files_one', 'files_other'];
  expect(kept.filter((key) => !isNamed(key))).toEqual([]);
  expect(['file_close', 'share_room_hint', 'other_text'].filter(isNamed)).toEqual([]);
});
