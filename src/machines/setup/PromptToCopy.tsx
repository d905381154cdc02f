import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { CopyButton } from '@/ui/input/CopyButton';
import { COPIED_FOR_MS, useCopyFeedback } from '@/ui/input/useCopyFeedback';
import { Row } from '@/ui/list/Row';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  title: string;
  hint: string;
  copyLabel: string;
  /** Empty while there is nothing to copy. */
  prompt: string;
  testID?: string;
  /** Shown above the prompt, for example a field that is part of the prompt. */
  children?: ReactNode;
}

/** A prompt for an AI on the computer, with a round button that copies it. Used in a `Section`. */
export function PromptToCopy({ title, hint, copyLabel, prompt, testID, children }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const [status, copy] = useCopyFeedback(prompt, COPIED_FOR_MS);

  return (
    <View testID={testID}>
      <Row
        title={title}
        detail={hint}
        trailing={
          <CopyButton
            label={copyLabel}
            isCopied={status === 'copied'}
            disabled={!prompt}
            onPress={copy}
          />
        }
      />
      <View style={styles.below}>
        {children}
        {prompt ? (
          <View style={styles.prompt}>
            <Text selectable step="secondary" tone="secondary">
              {prompt}
            </Text>
          </View>
        ) : null}
        {status === 'failed' && <ErrorLine text={t('setup_copy_failed')} />}
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  below: {
    gap: 8,
    paddingHorizontal: metrics.row.inset,
    paddingBottom: metrics.row.inset,
  },
  prompt: { padding: 12, borderRadius: 10, backgroundColor: colors.surfaceHover },
}));
