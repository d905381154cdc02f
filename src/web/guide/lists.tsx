/*
 * Renders the guide's lists: numbered steps, cards, linked cards, code with its meaning, and
 * bullets. Rows arrive as message keys and are translated here, at the moment of display. Steps
 * and both sorts of cards share `Words` for a title with its text. The linked cards don't navigate
 * by themselves: they pass an address to `WebLink` and report a followed link through the
 * callbacks, so the page decides how to open a section or start the download.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { PlainMessageKey } from '@/i18n/keys';
import { setupAddresses } from '@/machines/setup/setupAddresses';
import { leaveUntranslated } from '@/platform/pageTranslation';
import { Text } from '@/ui/Text';
import { monospace } from '@/ui/theme/monospace';
import { themedStyles } from '@/ui/theme/themedStyles';
import { pageTypography } from '@/web/frame/pageTypography';
import { WebLink } from '@/web/frame/WebLink';
import type { DocKey, Row, Term } from '@/web/guide/docsTables';
import { DOC_ITEMS } from '@/web/guide/sections';

/**
 * Both callbacks are required by `InstallMethods`, while `Overview` takes only `onOpen`.
 */
export interface GuideActions {
  onOpen(key: DocKey): void;
  onDownload(): void;
}

/**
 * Takes the row whole and splits it here, so the callers can use `row[0]` as their key without
 * knowing the rest.
 */
function Words({ row: [title, text] }: { row: Row }) {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View style={styles.words}>
      <Text style={pageTypography.subheading}>{t(title)}</Text>
      <Text tone="secondary" style={pageTypography.small}>
        {t(text)}
      </Text>
    </View>
  );
}

export function Steps({ rows }: { rows: Row[] }) {
  const styles = useStyles();
  return (
    <View role="list" style={styles.steps}>
      {rows.map((row, index) => (
        <View key={row[0]} role="listitem" style={styles.step}>
          <Text step="compactAction" tone="brand" centred style={styles.number}>
            {index + 1}
          </Text>
          <Words row={row} />
        </View>
      ))}
    </View>
  );
}

export function Cards({ rows }: { rows: Row[] }) {
  const styles = useStyles();
  return (
    <View role="list" style={styles.grid}>
      {rows.map((row) => (
        <View key={row[0]} role="listitem" style={styles.card}>
          <Words row={row} />
        </View>
      ))}
    </View>
  );
}

/** The sections of a group, each with a link. */
export function Overview({ rows, onOpen }: { rows: Row[]; onOpen(key: DocKey): void }) {
  const styles = useStyles();
  return (
    <View style={styles.grid}>
      {rows.map((row) => {
        // Goes from the title back to the section: `'docs_files_title'` finds the item `files`,
        // which gives the address `#files`. Without a match `key` is `undefined`, and the `&&`
        // below then renders nothing for that row.
        const key = DOC_ITEMS.find(({ titleKey }) => titleKey === row[0])?.key;
        return (
          key && (
            <WebLink
              key={key}
              href={`#${key}`}
              onFollow={() => onOpen(key)}
              style={[styles.card, styles.link]}
            >
              <Words row={row} />
            </WebLink>
          )
        );
      })}
    </View>
  );
}

/** The three ways to connect a computer, the usual one first. */
export function InstallMethods({ onOpen, onDownload }: GuideActions) {
  const styles = useStyles();
  // `as const` keeps each `row` a pair of literal message keys; otherwise it would widen to
  // `string[]` and not fit `Words`. The order matters as well, since the card at index 0 gets the
  // highlighted style.
  const methods = [
    {
      row: ['docs_method_desktop_title', 'docs_method_desktop_desc'],
      href: '#desktop-install',
      onFollow: onDownload,
    },
    {
      row: ['docs_method_cli_title', 'docs_method_cli_desc'],
      href: '#cli-install',
      // The address and the callback name the same section here. The first card differs: it points
      // to `#desktop-install` but calls `onDownload`. The last has no callback, so only its
      // address counts.
      onFollow: () => onOpen('cli-install'),
    },
    {
      row: ['docs_method_ai_title', 'docs_method_ai_desc'],
      href: setupAddresses.VANTOREL_AGENT_INSTALL_DOC_URL,
      onFollow: undefined,
    },
  ] as const;
  return (
    <View style={styles.grid}>
      {methods.map(({ row, ...link }, index) => (
        <WebLink
          key={row[0]}
          {...link}
          style={[styles.card, styles.link, index === 0 && styles.primary]}
        >
          <Words row={row} />
        </WebLink>
      ))}
    </View>
  );
}

/** Code with its meaning beside it, or below it in a narrow window. */
export function Terms({ terms }: { terms: Term[] }) {
  // Commands and flags must stay exact, so each code element is handed to `leaveUntranslated`
  // through its `ref`, while the meaning goes through `t`. The dividing line is drawn above each
  // entry but the first, which leaves none at the box's edges.
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View role="list" style={styles.terms}>
      {terms.map(([code, text], index) => (
        <View key={code} role="listitem" style={[styles.term, index > 0 && styles.ruled]}>
          <Text ref={leaveUntranslated} style={[pageTypography.code, monospace, styles.code]}>
            {code}
          </Text>
          <Text tone="secondary" style={[pageTypography.small, styles.meaning]}>
            {t(text)}
          </Text>
        </View>
      ))}
    </View>
  );
}

/**
 * The bullet is a text of its own, so that wrapped lines align with the words and not with the
 * bullet. It is hidden from screen readers, which already learn from the roles that this is a
 * list.
 */
export function List({ items }: { items: PlainMessageKey[] }) {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View role="list" style={styles.list}>
      {items.map((item) => (
        <View key={item} role="listitem" style={styles.item}>
          <Text aria-hidden tone="tertiary" style={pageTypography.body}>
            •
          </Text>
          <Text tone="secondary" style={[pageTypography.body, styles.itemText]}>
            {t(item)}
          </Text>
        </View>
      ))}
    </View>
  );
}

/**
 * Cards start at 220 and grow, so two need 220 + 14 + 220 = 454 before they share a line. The
 * step's number is a circle because its radius of 14 is half its size of 28, and the equal line
 * height centres the digit vertically. `code` is at least 210 wide, which lines up the meanings of
 * short commands in a column.
 */
const useStyles = themedStyles((colors) => ({
  words: { flexShrink: 1, gap: 4 },
  steps: { gap: 20 },
  step: { flexDirection: 'row', gap: 14 },
  number: {
    width: 28,
    height: 28,
    lineHeight: 28,
    flexShrink: 0,
    borderRadius: 14,
    backgroundColor: colors.brandLight,
  },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 14 },
  card: {
    flexGrow: 1,
    flexBasis: 220,
    padding: 18,
    borderWidth: 1,
    borderRadius: 16,
    borderColor: colors.avatarGroupBg,
    backgroundColor: colors.bg,
  },
  link: { boxShadow: '0px 2px 8px rgba(17, 17, 17, 0.05)' },
  primary: { borderColor: colors.brand, backgroundColor: colors.brandLight },
  terms: {
    paddingHorizontal: 18,
    borderWidth: 1,
    borderRadius: 16,
    borderColor: colors.avatarGroupBg,
  },
  term: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 16, rowGap: 2, paddingVertical: 12 },
  ruled: { borderTopWidth: 1, borderTopColor: colors.border },
  code: { minWidth: 210, fontWeight: '600' },
  meaning: { flexGrow: 1, flexShrink: 1, flexBasis: 240 },
  list: { gap: 8 },
  item: { flexDirection: 'row', gap: 10 },
  itemText: { flex: 1 },
}));
