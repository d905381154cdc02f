import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { leaveUntranslated } from '@/platform/pageTranslation';
import { Icon } from '@/ui/Icon';
import { useCopyFeedback } from '@/ui/input/useCopyFeedback';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { monospace } from '@/ui/theme/monospace';

interface Props {
  value: string;
  label: string;
  /** Shows only three lines of the value until it is unfolded. */
  collapsible?: boolean;
  showValue?: boolean;
  /** Whether the value is a command for a terminal. */
  isCommand?: boolean;
  testID?: string;
}

/** A text that is needed on the computer, with a row that copies it. */
export function SetupCopy(props: Props) {
  const { value, label, collapsible = false, showValue = true, isCommand } = props;
  const { t } = useTranslation();
  const [status, copy] = useCopyFeedback(value);
  /** The value that the person has unfolded. If the value changes, it is folded again. */
  const [unfolded, setUnfolded] = useState<string | null>(null);
  const isExpanded = unfolded === value;
  // If copying has failed, the whole value is shown, so that it can be selected by hand.
  const isCut = collapsible && !isExpanded && status !== 'failed';

  return (
    <View style={styles.block} testID={props.testID}>
      <Section>
        {showValue && (
          <View style={styles.value}>
            <Text
              ref={isCommand ? leaveUntranslated : undefined}
              selectable
              step="secondary"
              numberOfLines={isCut ? 3 : undefined}
              style={isCommand && monospace}
            >
              {value}
            </Text>
          </View>
        )}
        {showValue && collapsible && (
          <Row
            title={t(isExpanded ? 'collapse' : 'setup_show_full_prompt')}
            expanded={isExpanded}
            chevron={false}
            trailing={
              <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={18} tone="tertiary" />
            }
            onPress={() => setUnfolded(isExpanded ? null : value)}
          />
        )}
        <Row
          title={status === 'copied' ? t('copied') : label}
          chevron={false}
          trailing={
            <Icon
              name={status === 'copied' ? 'checkmark' : 'copy-outline'}
              size={20}
              tone="brand"
            />
          }
          onPress={copy}
        />
      </Section>
      {status === 'failed' && <ErrorLine text={t('setup_copy_failed')} />}
    </View>
  );
}

const styles = StyleSheet.create({ block: { gap: 8 }, value: { padding: metrics.row.inset } });
