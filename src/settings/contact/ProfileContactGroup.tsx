import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ContactDialog } from './ContactDialog';
import { useOfficialRoomJoin } from './useOfficialRoomJoin';

export function ProfileContactGroup() {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  const { join, joining, error, clearError } = useOfficialRoomJoin({ isOpen, close });

  function open() {
    clearError();
    setIsOpen(true);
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
        visible={isOpen}
        onClose={close}
        onJoin={join}
        joining={joining}
        error={error}
      />
    </Section>
  );
}
