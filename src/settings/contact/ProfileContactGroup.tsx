import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { ContactOptions } from './ContactOptions';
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
      <BottomSheet
        isOpen={isOpen}
        preferDialogOnWeb
        onClose={close}
        title={t('landing_simple_contact')}
      >
        <View style={styles.options}>
          <ContactOptions onJoin={join} joining={joining} error={error} />
        </View>
      </BottomSheet>
    </Section>
  );
}

const styles = StyleSheet.create({
  options: { width: '100%', maxWidth: 432, alignSelf: 'center', paddingVertical: 16 },
});
