import { type Ref, useImperativeHandle, useRef } from 'react';
import type { TextInput } from 'react-native';
import { useDictatedInput } from '@/chat/composer/field/useDictatedInput';
import { useInputMethod } from '@/chat/composer/field/useInputMethod';
import type { RoomMember } from '@/model/room/room';
import { useModel } from '@/ui/useModel';
import { deviceRoomPorts } from './deviceRoomPorts';
import { openRoomComposer, type RoomComposerInputs } from './openRoomComposer';

export interface RoomComposerHandle {
  /** Appends "@name" and puts the cursor after it. */
  mention(member: RoomMember): void;
}

/** The composer's model with its text field and dictation, for a view that draws them. */
export function useRoomComposer(
  accountId: string,
  roomId: string,
  inputs: RoomComposerInputs,
  ref: Ref<RoomComposerHandle> | undefined,
) {
  const input = useRef<TextInput>(null);
  const whenWritten = useInputMethod(input);
  const field = { ...inputs, whenWritten };
  const [state, composer] = useModel(
    (latest: () => typeof field) => openRoomComposer(accountId, roomId, deviceRoomPorts, latest),
    [accountId, roomId],
    { inputs: field },
  );
  useImperativeHandle(ref, () => ({ mention: (member) => composer.mention(member) }), [composer]);
  return {
    state,
    composer,
    input,
    dictated: useDictatedInput(composer.dictation, input),
  };
}
