/*
 * Renders the room's settings from its props and reports each choice to the caller. The only local
 * state is which of the two setting rows are unfolded. The selected options come from the room
 * itself, so a choice shows as selected only after the caller passes in a room that contains it.
 * While a change is running, the busy flag disables the rows, the options and the buttons.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import {
  JOIN_POLICIES,
  type Room,
  type RoomJoinApplication,
  type RoomJoinPolicy,
} from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { AGENT_LIMIT_CHOICES, resolveRoomLimits } from '@/rooms/roomLimits';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopRadioGroup } from '@/ui/desktop/DesktopRadioGroup';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  room: Room;
  requests: readonly RoomJoinApplication[];
  busy: boolean;
  onPolicy(joinPolicy: RoomJoinPolicy): void;
  /**
   * Receives a number, although the radio group works with string ids: picking "3" calls this with
   * 3.
   */
  onLimit(count: number): void;
  onReview(request: RoomJoinApplication, decision: 'approve' | 'reject'): void;
  onDissolve(): void;
}

/**
 * The upper bound for the limit shown below, computed once because the choices are constant.
 */
const HIGHEST_LIMIT = Math.max(...AGENT_LIMIT_CHOICES);

/** The owner's settings: who can join, how many agents each member can add, and dissolving the room. */
export function ManagePage({ room, requests, busy, ...actions }: Props) {
  const { t } = useTranslation();
  // Both rows start folded and unfold independently. Each press copies the other row's flag,
  // because setting the state replaces the whole object.
  const [unfolded, setUnfolded] = useState<{ policy?: boolean; limit?: boolean }>({});
  // Capped so that a room with a higher limit still matches an option. If the choices ended at 5,
  // a limit of 8 would show as 5, both in the row and in the radio group.
  const limit = Math.min(resolveRoomLimits(room).maxAgentsPerMember, HIGHEST_LIMIT);
  // Both radio groups drop a pick of the value already shown, so that pressing the selected option
  // starts no change. An unfolded group stays visible while busy, but neither it nor its row
  // reacts until the change has ended. The empty text and the list of requests exclude each other.
  return (
    <>
      <Section>
        <Row
          title={t('spaces_join_policy_title')}
          value={t(`spaces_join_${room.joinPolicy}`)}
          expanded={!!unfolded.policy}
          disabled={busy}
          onPress={() => setUnfolded({ ...unfolded, policy: !unfolded.policy })}
          testID="desktop-room-policy"
        />
        {unfolded.policy && (
          <Choices>
            <DesktopRadioGroup
              label={t('spaces_join_policy_title')}
              options={JOIN_POLICIES.map((id) => ({ id, label: t(`spaces_join_${id}`) }))}
              value={room.joinPolicy}
              disabled={busy}
              onChange={(id) => id !== room.joinPolicy && actions.onPolicy(id)}
              testID="desktop-room-policies"
            />
          </Choices>
        )}
        <Row
          title={t('spaces_member_agent_limit')}
          value={t('spaces_member_agent_limit_value', { count: limit })}
          expanded={!!unfolded.limit}
          disabled={busy}
          onPress={() => setUnfolded({ ...unfolded, limit: !unfolded.limit })}
          testID="desktop-room-limit"
        />
        {unfolded.limit && (
          <Choices>
            <DesktopRadioGroup
              label={t('spaces_member_agent_limit')}
              options={AGENT_LIMIT_CHOICES.map((count) => ({ id: `${count}`, label: `${count}` }))}
              value={`${limit}`}
              disabled={busy}
              onChange={(id) => id !== `${limit}` && actions.onLimit(Number(id))}
              testID="desktop-room-limits"
            />
          </Choices>
        )}
      </Section>
      <Section title={t('spaces_pending_requests')}>
        {requests.length === 0 && <Row titleTone="secondary" title={t('spaces_requests_empty')} />}
        {requests.map((request) => (
          <Request key={request.id} request={request} busy={busy} onReview={actions.onReview} />
        ))}
      </Section>
      <DesktopMachineAction
        compact
        destructive
        label={t('spaces_dissolve_room')}
        disabled={busy}
        onPress={actions.onDissolve}
        testID="desktop-room-dissolve"
      />
    </>
  );
}

/**
 * Sets the options apart from the row that unfolds them, with padding and a line on top.
 */
function Choices({ children }: { children: React.ReactNode }) {
  const styles = useStyles();
  return <View style={styles.choices}>{children}</View>;
}

/**
 * Takes its types from the page's props, so the callback's signature is defined in one place.
 */
interface RequestProps extends Pick<Props, 'busy' | 'onReview'> {
  request: RoomJoinApplication;
}

/**
 * One request with its two buttons, reject first. Neither button changes anything here: each
 * passes the request and its decision to the caller. The buttons' test IDs are the same in each
 * request, so a test has to look inside the element that carries the request's id.
 */
function Request({ request, busy, onReview }: RequestProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  // An applicant may send no message. The explicit null keeps an empty string from becoming a
  // direct child of the View, where React Native expects no text.
  return (
    <View style={styles.request} testID={`desktop-room-request-${request.id}`}>
      <View style={styles.words}>
        <Text step="desktop.body">{visibleName(request.applicant.name)}</Text>
        {request.message ? (
          <Text step="desktop.metadata" tone="secondary">
            {request.message}
          </Text>
        ) : null}
      </View>
      {(['reject', 'approve'] as const).map((decision) => (
        <DesktopMachineAction
          key={decision}
          compact
          primary={decision === 'approve'}
          destructive={decision === 'reject'}
          label={t(`spaces_request_${decision}`)}
          disabled={busy}
          onPress={() => onReview(request, decision)}
          testID={`desktop-room-${decision}`}
        />
      ))}
    </View>
  );
}

/**
 * The words grow to fill their line, so the alignment to the end matters only for buttons that
 * have wrapped: they then sit at the right edge.
 */
const useStyles = themedStyles((colors) => ({
  choices: { padding: 12, borderTopWidth: 1, borderColor: colors.border },
  request: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 8,
    padding: 12,
    borderTopWidth: 1,
    borderColor: colors.border,
  },
  // If the buttons leave the text less width than this, they move below the text.
  words: { flexGrow: 1, flexBasis: 160, gap: 2 },
}));
