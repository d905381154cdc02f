import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Section } from '@/ui/list/Section';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';
import { type RuntimeRow, runtimeRows, type SessionDetails } from './sessionDetails';

/** The machine, folder, model and rights with which a named agent works in this conversation. */
export function CurrentRun({ details }: { details: SessionDetails }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { runtimeLoading, runtimeLoadFailed } = details;
  return (
    <Section title={t('session_runtime_section')} testID="session-runtime">
      {runtimeLoading || runtimeLoadFailed ? (
        <View style={styles.status}>
          {runtimeLoading && <Spinner aria-hidden />}
          <Text step="secondary" tone="secondary" style={styles.notice}>
            {t(runtimeLoading ? 'session_runtime_loading' : 'session_runtime_load_failed')}
          </Text>
        </View>
      ) : (
        runtimeRows(details, t).map((row) => <SessionRuntimeRow key={row.label} {...row} />)
      )}
    </Section>
  );
}

function SessionRuntimeRow({ label, value, middle }: RuntimeRow) {
  const styles = useStyles();
  const Value = middle ? MiddleEllipsisText : Text;
  return (
    <View accessible style={styles.row}>
      <Text step="metadata" tone="muted" style={styles.label}>
        {label}
      </Text>
      <Value step="secondary" numberOfLines={1} style={styles.value}>
        {value}
      </Value>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  status: { flexDirection: 'row', alignItems: 'center', gap: 10, padding: 16 },
  notice: { flex: 1 },
  row: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    marginLeft: 16,
    paddingRight: 16,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
  },
  label: { minWidth: 74, maxWidth: '38%' },
  value: { flex: 1, textAlign: 'right' },
}));
