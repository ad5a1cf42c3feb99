/*
 * Builds the row of buttons for the window of a group call from the call's present state. It
 * writes nothing to the call, so a row holds only for that moment and has to be built again after
 * a change. Viewers get a short fixed row and return early; for the others, an entry that doesn't
 * apply becomes false and is filtered out at the end.
 */
import { type Control, micKey, speakerKey } from '../window';
import type { GroupCall } from './call';
import { canShare } from './share';

/** The controls that the user has in this call, in their order. */
export function controlsOf(call: GroupCall): Control[] {
  const { viewer, isHost, mode, chatId, muted, away, ptt, talking, noSpeak, canVideo, canStream, sharing, speaker, devices } = call;
  if (viewer)
    return [
      { act: 'react', icon: 'heart', label: 'Реакция' },
      { act: 'tip', icon: 'coins', label: 'Чаевые', live: true },
      ...speakerKey('Звук', speaker),
      { act: 'leave', icon: 'close', label: 'Выйти', end: true },
    ];
  const deaf = call.deaf || away;
  // During screen sharing, the camera button stands for the shared picture.
  const seen = sharing ? !!devices.picture?.enabled : devices.cameraOn;
  // Server channels are called under their negated id: `joinVoice` turns channel 5 into chat -5.
  const inServer = chatId < 0;
  const mayShare = canShare() && (mode !== 'room' || inServer) && !noSpeak && canStream;
  // The screen button stays during sharing even when `mayShare` has turned false.
  const row: (Control | false)[] = [
    ...speakerKey('Динамик', speaker),
    mode !== 'room' && canVideo && { act: 'cam', icon: seen ? 'video' : 'videoOff', label: 'Камера', on: seen },
    seen && !sharing && { act: 'flip', icon: 'flip', label: 'Повернуть' },
    sharing
      ? { act: 'screen', icon: 'monitor', label: 'В эфире', live: true }
      : mayShare && { act: 'screen', icon: 'monitor', label: 'Экран' },
    ptt ? { act: 'talk', icon: 'mic', label: 'Держите', on: talking } : micKey(!muted),
    {
      act: 'deaf',
      icon: deaf ? 'headphonesOff' : 'headphones',
      label: deaf ? 'Слышать' : 'Не слышать',
      lit: !deaf,
      state: deaf ? 'звук выключен' : 'звук включён',
    },
    mode !== 'stream' && !!call.actions.watch && { act: 'watch', icon: 'play', label: 'Вместе', on: !!call.watch },
    { act: 'settings', icon: 'settings', label: 'Звук' },
    { act: 'leave', icon: 'phoneDown', label: isHost ? 'Завершить' : 'Выйти', end: true },
  ];
  return row.filter((control) => !!control);
}
