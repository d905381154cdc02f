import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { isAliveSchedule, pauseActionOf } from '@/model/session/schedule';
import { joinFacts } from '@/model/text/joinFacts';
import type { ScheduleField } from '@/storage/documents/scheduleDrafts';
import { useClosedByNavigation } from '@/ui/frame/useClosedByNavigation';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Field, type FieldProps } from '@/ui/input/Field';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useBriefLock } from '@/ui/useBriefLock';
import {
  canSaveSchedule,
  isEdited,
  type OpenSchedule,
  replacedText,
  type ScheduleList,
  type ScheduleListState,
  timeRefusalIn,
} from './scheduleList';

interface Props {
  list: ScheduleList;
  state: ScheduleListState;
}

export function ScheduleSheet({ list, state }: Props) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { t } = useTranslation();
  const canSave = canSaveSchedule(state);
  const isSaving = state.changing?.action === 'update';
  const isLocked = useBriefLock(!!state.changing);
  useClosedByNavigation({
    isOpen: !!state.open,
    // While edits are being saved, they also stay stored on this device. So closing the sheet loses nothing.
    isChanged: !isSaving && !!state.open && isEdited(state.open),
    close: list.discardTask,
  });
  return (
    <BottomSheet
      preferDialogOnWeb
      isOpen={!!state.open}
      onClose={() => void (isLocked || list.closeTask())}
      title={t('schedules_title')}
      closeButtonStyle="icon"
      bodyBackgroundColor={colors.groupedBackground}
      headerLeft={
        <AccessibleButton
          accessibilityLabel={t(isSaving ? 'saving' : 'save')}
          busy={isSaving}
          disabled={!canSave}
          onPress={list.save}
          style={[styles.save, !canSave && !isSaving && styles.dimmed]}
          testID="schedule-save"
        >
          {isSaving ? (
            <Spinner aria-hidden />
          ) : (
            <Text step="navigationTitle" tone="brand">
              {t('save')}
            </Text>
          )}
        </AccessibleButton>
      }
    >
      {state.open && <ScheduleForm list={list} state={state} open={state.open} />}
    </BottomSheet>
  );
}

function ScheduleForm({ list, state, open }: Props & { open: OpenSchedule }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { task } = open;
  const pause = pauseActionOf(task);
  const { changing } = state;
  const disabled = !!changing || state.loading;
  const failure = state.failure && t(state.failure);
  const timeRefusal = timeRefusalIn(state);
  const { kind } = task.rule;
  return (
    <View style={styles.form}>
      <ErrorLine
        text={isAliveSchedule(task) ? failure : t(`schedules_state_${task.state}`)}
        testID="schedule-failed"
      />
      <ScheduleInput
        label={t('schedules_work')}
        field={open.prompt}
        onChangeText={(text) => list.edit('prompt', text)}
        editable={!changing}
        multiline
        inputStyle={styles.prompt}
        testID="schedule-prompt"
      />
      <ScheduleInput
        label={joinFacts(t('schedules_time'), kind !== 'unknown' && t(`schedules_kind_${kind}`))}
        field={open.time}
        onChangeText={(text) => list.edit('time', text)}
        editable={!changing}
        error={timeRefusal && t(timeRefusal, { example: open.time.saved })}
        autoCapitalize="none"
        autoCorrect={false}
        testID="schedule-time"
      />
      {task.state !== 'deleted' && (
        <Section>
          {pause && (
            <Row
              icon={`${pause === 'pause' ? 'pause' : 'play'}-outline`}
              title={t(`schedules_${pause}`)}
              chevron={false}
              busy={changing?.action === pause}
              disabled={disabled}
              onPress={() => list.act(task, pause)}
              testID={`schedule-${pause}`}
            />
          )}
          <Row
            icon="trash-outline"
            title={t('delete')}
            destructive
            busy={changing?.action === 'delete'}
            disabled={disabled}
            onPress={() => list.act(task, 'delete')}
            testID="schedule-delete"
          />
        </Section>
      )}
    </View>
  );
}

function ScheduleInput({ field, testID, ...input }: FieldProps & { field: ScheduleField }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const replaced = replacedText(field);
  return (
    <View style={styles.input}>
      <Field {...input} value={field.text} style={styles.field} testID={testID} />
      {replaced !== null && (
        <>
          <ErrorLine text={t('schedules_replaces')} />
          <Field
            hidesLabel
            label={t('schedules_replaces')}
            value={replaced}
            editable={false}
            multiline={input.multiline}
            inputStyle={styles.replaced}
            testID={`${testID}-replaced`}
          />
        </>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  save: { minWidth: 48, minHeight: 48, justifyContent: 'center', paddingHorizontal: 8 },
  dimmed: { opacity: 0.4 },
  form: { gap: 20, paddingTop: 16 },
  input: { gap: 8 },
  field: { backgroundColor: colors.groupedSurface },
  prompt: { minHeight: 140 },
  replaced: { color: colors.textSecondary },
}));
