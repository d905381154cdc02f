import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { CentredDialog } from '@/ui/modal/CentredDialog';
import { LiveText } from '@/ui/status/LiveText';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { useBriefLock } from '@/ui/useBriefLock';
import type { AgentWorkspaceValidationState } from './submission';

interface Props {
  action: 'create' | 'save';
  state: AgentWorkspaceValidationState;
  onBack: () => void;
  onRetry: () => void;
}

/**
 * Shows the steps of a submission, testing and saving. The dialog can be closed after a failure, and if the steps take
 * long.
 */
export function AgentWorkspaceValidationModal({ action, state, onBack, onRetry }: Props) {
  const { t } = useTranslation();
  const hasFailed = state.phase === 'failed';
  const isLocked = useBriefLock(state.phase !== 'hidden' && !hasFailed);
  if (state.phase === 'hidden') return null;
  const isTesting = state.phase === 'validating';
  return (
    <CentredDialog
      title={t(`agents_validation_${action}_title`)}
      onRequestClose={() => isLocked || onBack()}
      testID="agent-validation"
    >
      {state.phase === 'failed' ? (
        <View style={styles.line}>
          <Icon name="alert-circle" size={22} tone="error" />
          <LiveText role="alert" step="secondary" style={styles.words}>
            {t(state.messageKey)}
          </LiveText>
        </View>
      ) : (
        <View aria-live="polite" style={styles.steps}>
          <Step
            state={isTesting ? 'running' : 'done'}
            text={t(isTesting ? 'agents_validation_running' : 'agents_validation_reply_ready')}
          />
          <Step
            state={isTesting ? 'waiting' : 'running'}
            text={t(
              action === 'create' ? 'agents_validation_creating' : 'agents_validation_saving',
            )}
          />
        </View>
      )}
      {!isLocked && (
        <View style={styles.buttons}>
          {hasFailed && (
            <Button
              label={t('agents_validation_retry')}
              onPress={onRetry}
              testID="agent-validation-retry"
            />
          )}
          <Button
            tone="plain"
            label={t('agents_validation_back')}
            onPress={onBack}
            testID="agent-validation-back"
          />
        </View>
      )}
    </CentredDialog>
  );
}

function Step({ state, text }: { state: 'waiting' | 'running' | 'done'; text: string }) {
  return (
    <View style={styles.line}>
      <View style={styles.mark}>
        {state === 'waiting' && <Icon name="ellipse-outline" size={20} tone="tertiary" />}
        {state === 'running' && <Spinner aria-hidden />}
        {state === 'done' && <Icon name="checkmark-circle" size={22} tone="success" />}
      </View>
      <Text step="secondary" tone={state === 'waiting' ? 'muted' : 'primary'} style={styles.words}>
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  steps: { gap: 14 },
  line: { flexDirection: 'row', gap: 10 },
  mark: { width: 22, height: 22, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1, paddingTop: 1 },
  buttons: { gap: 4 },
});
