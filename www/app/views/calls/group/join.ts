import type { CallMode } from '#common/types';
import { running, turnTo } from '#core/calls';
import { socket } from '#core/net/socket';
import { state } from '#core/state';
import { toast } from '#kit/toast';
import { noCalls } from '../media/connection';
import { hushPage } from '../window';
import { type CallPlace, GroupCall } from './call';
import { enter } from './enter';
import { openScreen } from './screen';

/**
 * Joins the call of a chat, or starts one. If the user is in it already, it comes to the front. The call `before` ends
 * only when nothing prevents the new one; what was switched off in it stays off.
 */
export async function joinGroupCall(place: CallPlace, video = false, mode?: CallMode, before?: GroupCall | null): Promise<void> {
  const { active_call: there, role } = place;
  const wanted = mode ?? there?.mode ?? 'call';
  const watches = wanted === 'stream' && !!there && there.host !== state.me?.id;
  if (running.group?.chatId === place.id) return running.group.restore();
  const refused =
    (running.group && running.group !== before && 'Сначала завершите текущий звонок') ||
    noCalls() ||
    (!socket.connected && 'Нет соединения с сервером') ||
    (wanted === 'stream' && !watches && role !== 'owner' && role !== 'admin' && 'Эфир может начать только администратор');
  if (refused) return void toast(refused);

  // The call is registered at once, so that a second tap doesn't start another one during the requests below.
  const call = new GroupCall(place, wanted, watches);
  if (before) {
    call.keepOff(before.off);
    call.speaker = before.speaker;
    before.end();
  }
  openScreen(call);
  // Music that the user plays in one channel goes on in the next.
  if (!before) hushPage();
  // When a moderator moves the user to another channel, a private call that they are in goes on.
  if (!watches && !before) turnTo('group');
  await enter(call, !watches && (wanted === 'stream' || (wanted === 'call' && video && call.canVideo)));
}
