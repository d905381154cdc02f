/*
 * Turns typed or pasted text into a navigation. The form keeps the text and its error flag, and on
 * submit passes the text to `findRoomLink`. A link that is found becomes an href, which goes up to
 * the sheet. The sheet closes itself and navigates in the callback that it gives to `close`.
 */
import { type Href, router } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, type TextInput, View } from 'react-native';
import { readText } from '@/platform/clipboard';
import { roomJoinHref, roomWorkspaceHref } from '@/rooms/roomNavigation';
import { useClosedByNavigation } from '@/ui/frame/useClosedByNavigation';
import { Button } from '@/ui/input/Button';
import { Field } from '@/ui/input/Field';
import { BottomSheet, type BottomSheetHandle } from '@/ui/modal/BottomSheet';
import { findRoomLink } from './findRoomLink';

/** A sheet for typing or pasting a room's link. It opens the invitation or the room. */
export function RoomLinkSheet(props: { isOpen: boolean; onClose(): void }) {
  const { t } = useTranslation();
  // Closing through the handle, unlike a call of `onClose`, takes a callback, which is where the
  // navigation happens.
  const sheet = useRef<BottomSheetHandle>(null);
  return (
    <BottomSheet {...props} ref={sheet} title={t('spaces_enter_link')} closeButtonStyle="cancel">
      <LinkForm
        onClose={props.onClose}
        onLink={(href) => sheet.current?.close(() => router.navigate(href))}
      />
    </BottomSheet>
  );
}

function LinkForm({ onClose, onLink }: { onClose(): void; onLink(href: Href): void }) {
  const { t } = useTranslation();
  const input = useRef<TextInput>(null);
  // The text and the flag share one state, so that an edit replaces the text and clears the error
  // in the same update.
  const [{ text, invalid }, setForm] = useState({ text: '', invalid: false });
  const change = (text: string) => setForm({ text, invalid: false });
  // Blanks don't count as a change: for "  ", the trimmed text is empty and `isChanged` is false.
  useClosedByNavigation({ isChanged: !!text.trim(), close: onClose });

  // Wait before the field takes the focus. On Android, no keyboard would open if the sheet's window
  // did not have the focus yet.
  useEffect(() => {
    const timer = setTimeout(() => input.current?.focus(), 300);
    // If the form goes away within the 300 ms, the timer must not run any more.
    return () => clearTimeout(timer);
  }, []);

  // Runs for the keyboard's key and for the button. Without a link in the text, the sheet stays
  // open and the text is kept, so the person can correct it.
  function submit(): void {
    const link = findRoomLink(text);
    if (!link) setForm({ text, invalid: true });
    else if (link.inviteToken) onLink(roomJoinHref(link.roomId, link.inviteToken));
    else onLink(roomWorkspaceHref(link.roomId));
  }

  return (
    <View style={styles.form}>
      <Field
        ref={input}
        label={t('spaces_enter_link')}
        hidesLabel
        placeholder={t('spaces_invite_input_placeholder')}
        value={text}
        onChangeText={change}
        error={invalid ? t('spaces_invite_input_invalid') : null}
        inputMode="url"
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="go"
        submitBehavior="submit"
        onSubmitEditing={submit}
        testID="room-link-input"
      />
      <Button
        tone="secondary"
        icon="clipboard-outline"
        label={t('paste')}
        // If the person denies access to the clipboard, no message is needed.
        onPress={() => readText().then(change, () => {})}
        testID="room-link-paste"
      />
      <Button label={t('spaces_join_room')} onPress={submit} testID="room-link-submit" />
    </View>
  );
}

const styles = StyleSheet.create({ form: { gap: 12, paddingTop: 24 } });
