import type { CallRights, Joined } from '#common/records/calls';
import { toast } from '#kit/toast';
import type { GroupCall } from './call';
import { applyPtt } from './talk';

/**
 * Takes over the user's rights from an answer of the service. Each answer has all of them, so a right can't stay lost
 * by accident. Devices stay off until the user switches them on again.
 */
export function takeRights(call: GroupCall, answer: Joined): void {
  const { can_speak, can_vad, can_video, can_stream, can_write, timeout } = answer;
  const now: CallRights = { can_speak, can_vad, can_video, can_stream, can_write, timeout };
  const before = call.joined ? call.rights : {};
  call.rights = now;
  if (call.viewer) return;
  const { devices } = call;
  const taken = (right: keyof CallRights) => now[right] === false && before[right] !== false;
  const given = (right: keyof CallRights) => now[right] !== false && before[right] === false;
  const notify = (text: string) => toast(text, 4000);

  if (taken('can_speak')) notify('В этом канале вы можете только слушать');
  if (taken('can_vad')) notify('В этом канале можно говорить только в режиме рации — держите клавишу или кнопку');
  if (taken('can_video') && devices.cameraOn) notify('В этом канале вам нельзя включать камеру');
  if (timeout && !before.timeout) notify('У вас тайм-аут — говорить пока нельзя');

  const { ptt } = call;
  applyPtt(call, given('can_vad'));
  if (given('can_speak')) call.silent = true;
  if (!call.canStream) devices.share(null);

  // A timeout ends with several rights at once, and one toast is enough.
  if (given('can_speak')) notify(`Вам снова можно говорить${call.ptt ? '' : ' — включите микрофон'}`);
  else if (ptt && !call.ptt) notify('Вам снова можно говорить без кнопки — включите микрофон');
  else if (given('can_video') && call.mode !== 'room') notify('Вам снова можно включать камеру');
  else if (given('can_stream')) notify('Вам снова можно показывать экран');
}
