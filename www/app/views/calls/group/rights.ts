import type { CallRights, Joined } from '#common/records/calls';
import { toast } from '#kit/toast';
import type { GroupCall } from './call';
import { applyPtt } from './talk';

/**
 * Takes over what the service lets the user do: with each answer all of it, so that nothing that was taken away stays so. What they
 * get back they switch on themselves: until then nothing is heard or seen of them.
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
  const tell = (text: string) => toast(text, 4000);

  if (taken('can_speak')) tell('В этом канале вы можете только слушать');
  if (taken('can_vad')) tell('В этом канале можно говорить только в режиме рации — держите клавишу или кнопку');
  if (taken('can_video') && devices.cameraOn) tell('В этом канале вам нельзя включать камеру');
  if (timeout && !before.timeout) tell('У вас тайм-аут — говорить пока нельзя');

  const { ptt } = call;
  applyPtt(call, given('can_vad'));
  if (given('can_speak')) call.silent = true;
  if (!call.canStream) devices.share(null);

  // After a time-out all is back at once, and the voice stands for it.
  if (given('can_speak')) tell(`Вам снова можно говорить${call.ptt ? '' : ' — включите микрофон'}`);
  else if (ptt && !call.ptt) tell('Вам снова можно говорить без кнопки — включите микрофон');
  else if (given('can_video') && call.mode !== 'room') tell('Вам снова можно включать камеру');
  else if (given('can_stream')) tell('Вам снова можно показывать экран');
}
