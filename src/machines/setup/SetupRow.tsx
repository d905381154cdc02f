import { Icon, type IconName } from '@/ui/Icon';
import { Row, type RowProps } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';

interface Props extends Pick<RowProps, 'title' | 'detail' | 'disabled' | 'testID'> {
  onPress: () => void;
  /** Shown at the end of the row, in place of the chevron. */
  icon?: IconName;
}

/** An action on a card of its own, between the paragraphs of a guide. */
export function SetupRow({ icon, ...row }: Props) {
  const mark = icon && <Icon name={icon} size={20} tone={row.disabled ? 'tertiary' : 'brand'} />;
  return (
    <Section>
      <Row {...row} chevron={!icon} trailing={mark} />
    </Section>
  );
}
