import { useTranslation } from 'react-i18next';
import { machineChoiceLabel } from '@/machines/sharedBy';
import type { Machine } from '@/model/machine/machine';
import { visibleName } from '@/model/text/visibleText';
import { DesktopLabelled } from '@/ui/desktop/DesktopLabelled';
import { desktopTypography } from '@/ui/desktop/desktopTokens';
import { metrics } from '@/ui/theme/metrics';
import { useTheme } from '@/ui/theme/theme';

interface Props {
  machines: readonly Machine[];
  selected: string;
  disabled: boolean;
  onSelect(machineId: string): void;
}

/** With these keys, a `select` changes its value. They must not reach the other listeners of the window. */
const SELECT_KEYS = ['ArrowUp', 'ArrowDown', 'Home', 'End'];

/** A native `select`, which works with a keyboard and a screen reader by itself. */
export function MachineSelector({ machines, selected, disabled, onSelect }: Props) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const label = t('desktop_create_project_machine');
  return (
    <DesktopLabelled label={label}>
      <select
        aria-label={label}
        data-testid="desktop-create-project-machine"
        disabled={disabled}
        value={selected}
        onChange={(event) => onSelect(event.target.value)}
        onKeyDown={(event) => SELECT_KEYS.includes(event.key) && event.stopPropagation()}
        style={{
          ...desktopTypography.body,
          fontFamily: 'inherit',
          lineHeight: `${desktopTypography.body.lineHeight}px`,
          // Looks like the text field below it.
          height: metrics.field.minHeight,
          // Browsers draw the text of a `select` 4 pixels further right.
          padding: `0 ${metrics.field.inset - 4}px`,
          color: colors.text,
          backgroundColor: colors[metrics.field.ground],
          border: `1px solid ${colors[metrics.field.border]}`,
          borderRadius: metrics.field.radius,
        }}
      >
        {machines.map((machine) => (
          <option key={machine.id} value={machine.id}>
            {visibleName(machineChoiceLabel(machine, t))}
          </option>
        ))}
      </select>
    </DesktopLabelled>
  );
}
