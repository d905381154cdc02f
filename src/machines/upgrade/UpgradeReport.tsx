import { useTranslation } from 'react-i18next';
import { describeFailure } from '@/i18n/describeFailure';
import { StatusCard } from '@/machines/card/StatusCard';
import { LoadState } from '@/ui/status/LoadState';
import { UpgradeProgress } from './UpgradeProgress';
import type { Upgrade } from './upgradeSteps';

export function UpgradeReport({ step, reported }: Upgrade) {
  const { t } = useTranslation();
  switch (step.kind) {
    case 'checking':
      return <LoadState compact state="loading" text={t('machine_upgrade_checking')} />;
    case 'upToDate':
      return <StatusCard tone="success" title={t('machine_upgrade_up_to_date')} />;
    case 'ready':
      if (step.changeType !== 'major') return null;
      return <StatusCard tone="warning" text={t('machine_upgrade_major_warning')} />;
    case 'upgrading':
      return <UpgradeProgress version={step.latest} reported={reported} isDone={false} />;
    case 'success': {
      const { from, to } = step;
      const title =
        from === to
          ? t('machine_upgrade_up_to_date_version', { version: to })
          : t('machine_upgrade_success_versions', { from: from || '—', to });
      return (
        <>
          <UpgradeProgress version={to} reported={reported} isDone />
          <StatusCard tone="success" title={title} />
        </>
      );
    }
    case 'failed': {
      if (step.key === 'failure_unconfirmed') {
        return <StatusCard role="alert" tone="warning" title={t(step.key)} />;
      }
      const title = step.rolledBack
        ? 'machine_upgrade_failed_rolled_back'
        : 'machine_upgrade_failed';
      return (
        <StatusCard tone="error" title={t(title)} text={describeFailure(step.text, t(step.key))} />
      );
    }
  }
}
