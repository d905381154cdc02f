/*
 * Draws a link as a QR card and saves that drawing as a picture. One set of card units serves
 * both: the `viewBox` scales it to the measured width on screen, and `toDataURL` renders it for
 * the file. `save` passes the PNG to `saveInviteCard`, whose result becomes either a message or
 * the checkmark. Nothing is drawn if the link yields no outline.
 */
import { useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import Svg, { Path, Rect, Text as SvgText } from 'react-native-svg';
import type { PlainMessageKey } from '@/i18n/keys';
import { base64ToBytes } from '@/model/text/base64';
import { cacheFolder } from '@/platform/files';
import { os } from '@/platform/os';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Card } from '@/ui/list/Card';
import { shareInviteQrOutline } from '@/ui/picture/qrOutline';
import { tell } from '@/ui/status/tell';
import { fixedColors } from '@/ui/theme/fixedColors';
import { fitInviteQrTitle } from './fitInviteQrTitle';
import { RoomLinkSectionHeader } from './RoomLinkSectionHeader';
import type { SharePurpose } from './roomShare';

interface Props {
  value: string;
  roomName: string;
  purpose?: SharePurpose;
  /** May have several lines. */
  hint?: string;
}

/**
 * The units of the drawing, not of the screen. The saved picture has three times this size where
 * it is set: 840 by 924.
 */
const CARD = { width: 280, height: 308 };
/**
 * The code is centred, as 54 + 172 + 54 = 280. It ends at 24 + 172 = 196, above the title's
 * baseline at 226.
 */
const CODE = { left: 54, top: 24, side: 172 };
/**
 * The card's greatest width on screen. Its height is then 240 * 308 / 280 = 264.
 */
const WIDEST = 240;

/**
 * The size of the saved picture. It is not set on iOS, which scales by the screen's density and
 * would then leave a part of the picture blank.
 */
const pictureSize = os === 'ios' ? undefined : { width: 3 * CARD.width, height: 3 * CARD.height };
/** Named here because a saved picture inherits no font. A browser's own font would have serifs. */
const fontFamily = os === 'ios' ? undefined : 'sans-serif';
const centred = { x: CARD.width / 2, textAnchor: 'middle', fontFamily } as const;

const NAMES = { invite: 'vantorel-group-invite.png', open: 'vantorel-group.png' } as const;

/** Saves the picture to the photo library. Resolves to null, or to the text of the failure. */
async function saveInviteCard(
  pngBase64: string,
  purpose: SharePurpose,
): Promise<PlainMessageKey | null> {
  // An empty string means that the drawing gave no picture, so the person isn't asked for
  // permission.
  if (!pngBase64) return 'contact_save_failed';
  // Asked before anything is written, so a refusal leaves no file behind and gets its own message.
  if (!(await requestPhotoLibraryWrite('photo'))) return 'contact_save_permission';
  const name = NAMES[purpose];
  try {
    const folder = cacheFolder('room-invitations');
    await folder.write(name, base64ToBytes(pngBase64));
    await addToPhotoLibrary({ uri: await folder.uriOf(name), name });
    return null;
  } catch {
    // Decoding, writing and adding to the library all end in this one message.
    return 'contact_save_failed';
  }
}

/** A room's link as a QR card, to be scanned or saved as a picture. */
export function RoomInviteQr({ value, roomName, purpose = 'invite', hint }: Props) {
  const { t } = useTranslation();
  // Computed again only for another link, not when the layout or the saved mark changes.
  const outline = useMemo(() => shareInviteQrOutline(value), [value]);
  const drawing = useRef<Svg>(null);
  const [width, setWidth] = useState(WIDEST);
  // Keeps the saved link and not a boolean, so the checkmark disappears by itself when `value`
  // changes.
  const [savedValue, setSavedValue] = useState<string | null>(null);
  const isSaved = savedValue === value;
  // A ref, because the callback of `toDataURL` needs the present value at once, without waiting
  // for a render.
  const isSaving = useRef(false);
  // Has to stay below the hooks, which must run in the same order in each render.
  if (!outline) return null;

  const invites = purpose === 'invite';
  // The name is fitted together with the words around it, because the whole title has to fit into
  // the line.
  const { title, fontSize } = fitInviteQrTitle(roomName, (name) =>
    invites ? t('spaces_invite_qr_join_name', { name }) : name,
  );
  // The lines stand at 250, 270 and 290. A fourth would be at 310, below the card's edge at 308.
  const lines = hint ?? t(invites ? 'spaces_invite_qr_open_hint' : 'scoped_room_scan_with_app');
  // Screen readers get this text for the whole drawing. It contains the full room name even if the
  // title shortens it.
  const label = [t('spaces_invite_qr_title'), roomName, hint ?? t('spaces_invite_qr_open_hint')];

  const save = () =>
    drawing.current?.toDataURL(async (png) => {
      // Further presses during a save may still render a picture, but it is dropped here.
      if (isSaving.current) return;
      isSaving.current = true;
      const failure = await saveInviteCard(png, purpose);
      if (failure) tell(failure);
      else setSavedValue(value);
      isSaving.current = false;
    }, pictureSize);

  return (
    <Card>
      <RoomLinkSectionHeader title={t('spaces_invite_qr_title')}>
        <HeaderIconButton
          icon={isSaved ? 'checkmark' : 'download-outline'}
          iconSize={22}
          label={t(isSaved ? 'spaces_invite_qr_saved' : 'spaces_invite_qr_save')}
          onPress={save}
          testID="room-invite-qr-save"
        />
      </RoomLinkSectionHeader>
      <View
        style={styles.place}
        onLayout={({ nativeEvent: { layout } }) => {
          // A width of 0 would make the drawing vanish, so the last one stays. A place 200 wide
          // gives a card of 200 by 220.
          if (layout.width > 0) setWidth(Math.min(WIDEST, layout.width));
        }}
      >
        <View accessible role="img" aria-label={label.join(' · ')} testID="room-invite-qr">
          <Svg
            ref={drawing}
            width={width}
            height={(width * CARD.height) / CARD.width}
            viewBox={`0 0 ${CARD.width} ${CARD.height}`}
          >
            <Rect {...CARD} rx={16} fill={fixedColors.paper} />
            <Path
              d={outline.path}
              transform={`translate(${CODE.left} ${CODE.top}) scale(${CODE.side / outline.side})`}
              fill={fixedColors.ink}
            />
            <SvgText
              {...centred}
              y={226}
              fontSize={fontSize}
              fontWeight="600"
              fill={fixedColors.ink}
            >
              {title}
            </SvgText>
            {lines.split('\n').map((line, at) => (
              <SvgText
                key={line}
                {...centred}
                y={250 + 20 * at}
                fontSize={13}
                fill={fixedColors.faintInk}
              >
                {line}
              </SvgText>
            ))}
          </Svg>
        </View>
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({ place: { alignItems: 'center' } });
