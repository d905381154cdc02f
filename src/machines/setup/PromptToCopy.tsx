import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { useCopyFeedback } from '@/ui/input/useCopyFeedback';
import { Row } from '@/ui/list/Row';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { secondarySurface } from '@/ui/theme/secondarySurface';
import { themedStyles } from '@/ui/theme/themedStyles';

const COPIED_FOR_MS = 1500;

interface Props {
  title: string;
  hint: string;
  copyLabel: string;
  /** While it is empty there is nothing to copy. */
  prompt: string;
  testID?: string;
  /** Stands above the prompt, as a field that it is made from. */
  children?: ReactNode;
}

/** What to tell an AI on the computer, with a round button that copies it. Stands in a `Section`. */
export function PromptToCopy({ title, hint, copyLabel, prompt, testID, children }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const [status, copy] = useCopyFeedback(prompt, COPIED_FOR_MS);
  const isCopied = status === 'copied';

  return (
    <View testID={testID}>
      <Row
        title={title}
        detail={hint}
        trailing={
          <AccessibleButton
            accessibilityLabel={isCopied ? t('copied') : copyLabel}
            disabled={!prompt}
            onPress={copy}
            style={({ pressed }) => [styles.copy, (pressed || !prompt) && styles.faded]}
          >
            <Icon name={isCopied ? 'checkmark' : 'copy-outline'} size={20} />
          </AccessibleButton>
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
  copy: {
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
    ...secondarySurface(colors),
  },
  faded: { opacity: 0.5 },
  below: { gap: 8, paddingHorizontal: 16, paddingBottom: 16 },
  prompt: { padding: 12, borderRadius: 10, backgroundColor: colors.surfaceHover },
}));
