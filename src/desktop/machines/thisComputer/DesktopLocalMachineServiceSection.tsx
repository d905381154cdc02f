import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { describeFailure } from '@/i18n/describeFailure';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { StatusDot } from '@/ui/status/StatusDot';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import {
  getDesktopControlStateKey,
  isServiceRunning,
  resolveDesktopLocalServicePresentation,
} from './localService';
import { createLocalServiceActions } from './localServiceActions';
import { getDesktopConnectorSourceLabel } from './localServiceTexts';
import type { DesktopControlView } from './useDesktopControlState';

interface Props {
  machineId: string;
  control: DesktopControlView;
  /** Whether the service sees this computer online; absent while this is unknown. */
  serverOnline: boolean | undefined;
}

const SHOWN = {
  running: { label: 'desktop_local_running', tone: 'success' },
  stopped: { label: 'desktop_local_stopped', tone: 'tertiary' },
  checking: { label: 'desktop_local_detecting', tone: 'tertiary' },
  attention: { label: 'agents_runtime_needs_attention', tone: 'warning' },
} as const;

/** The client's background service, through which phones and browsers reach this computer. */
export function DesktopLocalMachineServiceSection({ machineId, control, serverOnline }: Props) {
  const { t } = useTranslation();
  const { bridge, status, connectorSource, refresh } = control;
  const [isOpen, setIsOpen] = useState(false);
  const matchingMachine = status?.machineId === machineId;
  const failedText = t('desktop_local_action_failed');
  const [{ busy, failure }, actions] = useModel(
    (inputs: () => { matchingMachine: boolean; failedText: string }) =>
      createLocalServiceActions({
        bridge: () => (inputs().matchingMachine ? bridge : null),
        refresh,
        failedText: () => inputs().failedText,
        isCurrent: whileSameAccount(),
      }),
    [bridge, refresh],
    { inputs: { matchingMachine, failedText } },
  );

  const running = isServiceRunning(status);
  const isHalfStopped = running && status?.remoteAccessDisabled;
  const reported = control.error || status?.error;
  const error =
    failure ||
    (reported && describeFailure(reported, failedText)) ||
    (isHalfStopped ? t('desktop_local_pause_incomplete') : '');
  const presentation = resolveDesktopLocalServicePresentation({
    state: getDesktopControlStateKey(status, {
      connectorMissing: connectorSource?.kind === 'missing',
      setupRunning: control.setupRunning,
      serverOnline,
      serverMachineKnown: matchingMachine,
    }),
    matchingMachine,
    bridgeAvailable: !!bridge,
    running,
    actionFailed: !!error,
  });
  const { label, tone } = SHOWN[presentation.status];
  const toggleLabel =
    presentation.toggle === 'stop'
      ? 'desktop_local_stop_access'
      : status?.remoteAccessDisabled
        ? 'desktop_local_resume_access'
        : 'desktop_local_start_access';

  return (
    <Section title={t('desktop_local_section_title')} testID="desktop-local-service">
      <View style={styles.body}>
        <View style={styles.status}>
          <StatusDot size={8} tone={tone} label={t(label)} />
          <Text step="desktop.body">{t(label)}</Text>
        </View>
        <View style={styles.actions}>
          <DesktopMachineAction
            compact
            label={t(toggleLabel)}
            disabled={busy || !presentation.canToggle}
            onPress={() => actions.toggle(presentation.toggle)}
            testID="desktop-local-toggle"
          />
          <DesktopMachineAction
            compact
            label={t('desktop_local_export_log')}
            disabled={busy}
            onPress={actions.exportLog}
          />
          <DesktopMachineAction
            compact
            label={t('desktop_local_diagnostics')}
            expanded={isOpen}
            onPress={() => setIsOpen(!isOpen)}
          />
        </View>
        {isOpen && (
          <View testID="desktop-machine-diagnostics">
            <Text step="desktop.metadata" tone="secondary">
              {t('desktop_local_runtime_source', {
                source: getDesktopConnectorSourceLabel(status, connectorSource),
              })}
            </Text>
            <Text step="desktop.metadata" tone="secondary">
              {t('desktop_local_app_version', {
                version: control.appVersion ?? t('desktop_local_detecting'),
              })}
            </Text>
          </View>
        )}
        <ErrorLine text={error} />
      </View>
    </Section>
  );
}

const styles = StyleSheet.create({
  body: { gap: 10, padding: 12 },
  status: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
