import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { JOIN_POLICIES, type RoomJoinApplication, type RoomJoinPolicy } from '@/model/room/room';
import { AGENT_LIMIT_CHOICES } from '@/rooms/roomLimits';
import { Button } from '@/ui/input/Button';
import { ChoiceChip, ChoiceGroup } from '@/ui/input/ChoiceChip';
import { Row } from '@/ui/list/Row';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';

interface ChoiceProps<Value> {
  value: Value;
  disabled: boolean;
  onChange(value: Value): void;
}

interface UnfoldingProps<Value> extends ChoiceProps<Value> {
  title: string;
  label: string;
  testID: string;
  children(pick: (value: Value) => void): ReactNode;
}

/** A row that shows its choices when pressed, and hides them again after a pick. */
function UnfoldingRow<Value>({ title, label, disabled, testID, ...choice }: UnfoldingProps<Value>) {
  const [isOpen, setOpen] = useState(false);
  function pick(value: Value) {
    setOpen(false);
    if (value !== choice.value) choice.onChange(value);
  }
  return (
    <>
      <Row
        title={title}
        disabled={disabled}
        testID={testID}
        value={label}
        valueWraps
        expanded={isOpen}
        onPress={() => setOpen(!isOpen)}
      />
      {isOpen && choice.children(pick)}
    </>
  );
}

export function JoinPolicyRow(props: ChoiceProps<RoomJoinPolicy>) {
  const { t } = useTranslation();
  const title = t('spaces_join_policy_title');
  return (
    <UnfoldingRow
      {...props}
      title={title}
      label={t(`spaces_join_${props.value}`)}
      testID="room-join-policy"
    >
      {(pick) => (
        <View role="radiogroup" accessibilityLabel={title}>
          {JOIN_POLICIES.map((policy) => (
            <Row
              key={policy}
              title={t(`spaces_join_${policy}`)}
              checked={policy === props.value}
              disabled={props.disabled}
              onPress={() => pick(policy)}
              style={styles.policy}
              testID={`room-join-policy-${policy}`}
            />
          ))}
        </View>
      )}
    </UnfoldingRow>
  );
}

export function AgentLimitRow(props: ChoiceProps<number>) {
  const { t } = useTranslation();
  const title = t('spaces_member_agent_limit');
  const label = t('spaces_member_agent_limit_value', { count: props.value });
  return (
    <UnfoldingRow {...props} title={title} label={label} testID="room-agent-limit">
      {(pick) => (
        <View style={styles.limits}>
          <ChoiceGroup label={title}>
            {AGENT_LIMIT_CHOICES.map((limit) => (
              <ChoiceChip
                key={limit}
                label={`${limit}`}
                selected={limit === props.value}
                disabled={props.disabled}
                onPress={() => pick(limit)}
                style={styles.limit}
                testID={`room-agent-limit-${limit}`}
              />
            ))}
          </ChoiceGroup>
        </View>
      )}
    </UnfoldingRow>
  );
}

interface RequestProps {
  request: RoomJoinApplication;
  disabled: boolean;
  onReview(decision: 'approve' | 'reject'): void;
}

export function JoinRequestRow({ request, disabled, onReview }: RequestProps) {
  const { t } = useTranslation();
  const { name } = request.applicant;
  return (
    <View testID="room-join-request">
      <Row
        title={name}
        titleLines={1}
        detail={request.message ?? undefined}
        leading={<RoomIdentityAvatar name={name} />}
        style={[styles.applicant, !!request.message && styles.withNote]}
      />
      <View style={styles.decisions}>
        {(['reject', 'approve'] as const).map((decision) => (
          <Button
            key={decision}
            pill
            tone={decision === 'reject' ? 'destructive' : 'brand'}
            label={t(`spaces_request_${decision}`)}
            accessibilityHint={name}
            disabled={disabled}
            onPress={() => onReview(decision)}
            testID={`room-request-${decision}`}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  policy: { paddingLeft: 32 },
  limits: { paddingHorizontal: 16, paddingBottom: 14 },
  limit: { flex: 1, alignItems: 'center', paddingHorizontal: 0 },
  applicant: { gap: 12, paddingTop: 14, paddingBottom: 4 },
  withNote: { alignItems: 'flex-start' },
  decisions: {
    flexDirection: 'row',
    justifyContent: 'flex-end',
    gap: 8,
    padding: 12,
    paddingTop: 4,
  },
});
