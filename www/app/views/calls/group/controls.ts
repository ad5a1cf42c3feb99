import { toast } from '#kit/toast';
import type { Control } from '../window';
import type { GroupCall } from './call';

/** What the user can do in the call, in the order of the row. */
export function controlsOf({ viewer, isHost, mode, muted, canVideo, devices }: GroupCall): Control[] {
  if (viewer)
    return [
      { act: 'react', icon: 'heart', label: 'Реакция' },
      { act: 'tip', icon: 'coins', label: 'Чаевые', live: true },
      { act: 'leave', icon: 'close', label: 'Выйти', end: true },
    ];
  const { cameraOn } = devices;
  const camera: Control = { act: 'cam', icon: cameraOn ? 'video' : 'videoOff', label: 'Камера', on: cameraOn };
  return [
    ...(mode !== 'room' && canVideo ? [camera] : []),
    { act: 'mute', icon: muted ? 'micOff' : 'mic', label: muted ? 'Вкл. микр.' : 'Микрофон', on: muted },
    { act: 'leave', icon: 'phoneDown', label: isHost ? 'Завершить' : 'Выйти', end: true },
  ];
}

/** Does what the controls are for. */
export function startControls(call: GroupCall): void {
  const { actions, devices } = call;
  actions.mute = () => {
    call.silent = !call.silent;
  };
  actions.cam = () => devices.setCamera(!devices.cameraOn).catch(() => call.signal.aborted || toast('Нет доступа к камере'));
}
