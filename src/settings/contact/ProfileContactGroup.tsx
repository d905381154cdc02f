import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ContactDialog } from './ContactDialog';
import { useOfficialRoomJoin } from './useOfficialRoomJoin';

export function ProfileContactGroup() {
  const { t } = useTranslation();
  const [visible, setVisible] = useState(false);
  const close = () => setVisible(false);
  const { join, joining, error, clearError } = useOfficialRoomJoin(close);

  function open() {
    clearError();
    setVisible(true);
  }

  return (
    <Section>
      <Row
        icon="chatbubbles-outline"
        title={t('landing_simple_contact')}
        onPress={open}
        testID="settings-contact"
      />
      <ContactDialog
        visible={visible}
        onClose={close}
        onJoin={join}
        joining={joining}
        error={error}
      />
    </Section>
  );
}
