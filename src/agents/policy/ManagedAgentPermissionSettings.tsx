import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { OptionRow } from '@/agents/OptionRow';
import {
  fileAccessText,
  managedAgentCapabilityKey,
  managedAgentExecutionModeKey,
} from '@/agents/permissionLabels';
import {
  MANAGED_AGENT_EXTERNAL_CAPABILITIES,
  type ManagedAgentExecutionMode,
  managedAgentExecutionMode,
  type PermissionPolicy,
} from '@/model/agent/permissionPolicy';
import { confirm } from '@/platform/dialogs';
import { Icon } from '@/ui/Icon';
import { ChoiceChip, ChoiceGroup } from '@/ui/input/ChoiceChip';
import { FieldLabel } from '@/ui/input/FieldLabel';
import { LiveText } from '@/ui/status/LiveText';
import { Text } from '@/ui/Text';
import { withCapabilityToggled, withExecutionMode, withFileAccess } from './policyTransitions';

interface Props {
  value: PermissionPolicy;
  restrictedModeAvailable?: boolean;
  disabled?: boolean;
  onChange: (policy: PermissionPolicy) => void;
}

const MODES = ['native-full', 'restricted'] as const;
const FILE_ACCESS = ['workspace-read', 'workspace-write', 'host-full'] as const;

/** The settings of an agent's permissions. `value` is the current policy, which the caller stores. */
export function ManagedAgentPermissionSettings(props: Props) {
  const { value, restrictedModeAvailable = true, onChange, disabled } = props;
  const { t } = useTranslation();
  const current = managedAgentExecutionMode(value);
  const isRestricted = current === 'restricted';
  // If the person switches to full access and back, the restrictions are the same as before.
  const [lastRestricted, remember] = useState<PermissionPolicy>();
  if (isRestricted && lastRestricted !== value) remember(value);
  const [wasRefused, setWasRefused] = useState(false);
  const isUnavailable = (mode: string) => mode === 'restricted' && !restrictedModeAvailable;
  const whyUnavailable = t('agents_run_access_restricted_unavailable_description');

  async function chooseMode(mode: ManagedAgentExecutionMode): Promise<void> {
    setWasRefused(isUnavailable(mode));
    if (isUnavailable(mode) || mode === current) return;
    // The person has to confirm the restricted mode, because it may keep the agent from working in rooms.
    const isConfirmed =
      mode === 'native-full' ||
      (await confirm({
        title: t('agents_run_access_restricted_confirm_title'),
        message: t('agents_run_access_restricted_confirm_message'),
        confirmLabel: t('agents_run_access_restricted_confirm_action'),
        cancelLabel: t('cancel'),
      }));
    if (isConfirmed) onChange(withExecutionMode(value, mode, lastRestricted));
  }

  return (
    <View style={styles.editor} testID="agent-permission-settings">
      <HelpHeading
        title={t('agents_run_access')}
        help={t('agents_run_access_restricted_description')}
        showLabel={t('agents_run_access_help_show')}
        hideLabel={t('agents_run_access_help_hide')}
      />
      <ChoiceGroup label={t('agents_run_access')}>
        {MODES.map((mode) => (
          <ChoiceChip
            key={mode}
            label={t(managedAgentExecutionModeKey(mode))}
            selected={mode === current}
            unavailable={isUnavailable(mode)}
            accessibilityHint={isUnavailable(mode) ? whyUnavailable : undefined}
            onPress={() => chooseMode(mode)}
            disabled={disabled}
          />
        ))}
      </ChoiceGroup>
      {isRestricted && (
        <Text step="metadata" tone="warning">
          {t('agents_run_access_restricted_warning')}
        </Text>
      )}
      {wasRefused && (
        <LiveText role="alert" step="metadata" tone="error">
          {whyUnavailable}
        </LiveText>
      )}
      {isRestricted && (
        <>
          <HelpHeading title={t('agents_file_access')} help={t('agents_file_access_help')} />
          <View role="radiogroup" accessibilityLabel={t('agents_file_access')}>
            {FILE_ACCESS.map((access) => (
              <OptionRow
                key={access}
                role="radio"
                title={fileAccessText(access, t)}
                checked={access === value.fileAccess}
                onPress={() => onChange(withFileAccess(value, access))}
                disabled={disabled}
              />
            ))}
          </View>
          <HelpHeading
            title={t('agents_external_capabilities')}
            help={t('agents_external_capabilities_help')}
          />
          <View>
            {MANAGED_AGENT_EXTERNAL_CAPABILITIES.map((capability) => (
              <OptionRow
                key={capability}
                role="checkbox"
                title={t(managedAgentCapabilityKey(capability))}
                checked={value.externalCapabilities[capability]}
                onPress={() => onChange(withCapabilityToggled(value, capability))}
                disabled={disabled}
              />
            ))}
          </View>
        </>
      )}
    </View>
  );
}

interface HelpHeadingProps {
  title: string;
  help: string;
  /** Read by screen readers instead of the title. */
  showLabel?: string;
  hideLabel?: string;
}

function HelpHeading({ title, help, showLabel, hideLabel }: HelpHeadingProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <View>
      <Pressable
        role="button"
        accessibilityLabel={(isOpen ? hideLabel : showLabel) ?? title}
        aria-expanded={isOpen}
        hitSlop={8}
        onPress={() => setOpen(!isOpen)}
        style={styles.heading}
      >
        <FieldLabel>{title}</FieldLabel>
        <Icon name={isOpen ? 'help-circle' : 'help-circle-outline'} size={16} tone="tertiary" />
      </Pressable>
      {isOpen && (
        <Text step="metadata" tone="secondary">
          {help}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  editor: { gap: 8 },
  heading: { minHeight: 28, flexDirection: 'row', alignItems: 'center', gap: 4 },
});
