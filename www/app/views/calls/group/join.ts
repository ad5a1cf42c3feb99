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

/** Joins the call of a chat, or begins one. The one that the user is in comes to the front. The call `before` ends for it, once nothing stands against it; what was off there stays off. */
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

  // From here on it is the one call of this window, whatever there is to wait for.
  const call = new GroupCall(place, wanted, watches);
  if (before) {
    call.keepOff(before.off);
    call.speaker = before.speaker;
    before.end();
  }
  openScreen(call);
  // From one channel to the next, the user's music goes with them.
  if (!before) hushPage();
  // A moderator who puts the user into another channel doesn't interrupt what they say to one person.
  if (!watches && !before) turnTo('group');
  await enter(call, !watches && (wanted === 'stream' || (wanted === 'call' && video && call.canVideo)));
}
