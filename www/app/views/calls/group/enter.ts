import { own } from '#common/own';
import type { MediaState } from '#common/records/calls';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { mediaClient } from '../media/mediaroom';
import { hasMediaServer, relays } from '../media/relays';
import { phone } from '../phone';
import type { GroupCall } from './call';
import { Hub } from './hub';
import { Mesh } from './mesh';
import { takeRights } from './rights';

/** Why the user has left the call, although it may go on. */
const WHY: Record<string, string> = {
  kicked: 'Вас отключили от голосового канала',
  'in window': 'Звонок продолжается в другом окне',
  'on device': 'Звонок продолжается на другом устройстве',
};

/** A media server if the service has one, otherwise connections to all participants. */
async function findWay(call: GroupCall): Promise<() => Mesh | Hub> {
  if (!(await hasMediaServer())) {
    const ways = await relays();
    return () => new Mesh(call, ways);
  }
  const open = await mediaClient.load();
  return () => new Hub(call, open);
}

/** Opens the devices and joins. Without a microphone or a way to the others, the call ends. */
export async function enter(call: GroupCall, withCamera: boolean): Promise<void> {
  const { signal } = call;
  const unreachable = (error: unknown) => call.end(call.joined, `Медиасервер недоступен: ${(error as Error).message}`);
  const opened = !call.viewer && call.devices.open(withCamera).catch(() => call.end(false, 'Нет доступа к микрофону'));
  const open = await findWay(call).catch(unreachable);
  await opened;
  if (signal.aborted || !open) return;
  phone.start(call, call.title);
  phone.speak(call, call.speaker);
  call.sound('selfjoin');

  // All listeners are there before the service can answer.
  follow(call);
  const way = open();
  call.transport = way;
  bus.on('ws:open', () => call.join(), { signal });
  const answered = new Promise<void>((done) => {
    call.hear('gcall:joined', () => done());
    signal.addEventListener('abort', () => done());
  });
  call.join();
  await answered;
  if (way instanceof Hub) await way.connect().catch(unreachable);
  if (signal.aborted) return;
  call.since = Date.now();
  call.changed();
}

/** Follows the service's frames about this call. */
function follow(call: GroupCall): void {
  const sends = (userId: number, media: Partial<MediaState>) => {
    call.sent.set(userId, media);
    call.players.apply();
  };
  call.hear('gcall:peer_joined', ({ user, chat_id: _, ...media }) => sends(user.id, media));
  call.hear('gcall:media', ({ user_id, chat_id: _, ...media }) => sends(user_id, media));

  call.hear('gcall:joined', (answer) => {
    for (const { user, ...media } of answer.participants) sends(user.id, media);
    const { devices } = call;
    const watches = answer.mode === 'stream' && answer.host !== state.me?.id;
    // The stream has ended, and joining has started a new one: a viewer must not become its host by accident.
    if (call.viewer && !watches) return call.end(true, 'Эфир завершён');
    if (watches && !call.viewer) {
      call.viewer = true;
      devices.close();
    }
    call.mode = answer.mode;
    call.hostId = answer.host;
    // After a lost connection, this window knows the user's settings better than the service.
    if (!call.joined && answer.off) call.keepOff(answer.off);
    takeRights(call, answer);
    call.joined = true;
    call.changed();
    // The service may have dropped the user's state during the lost connection.
    call.tellMedia(true);
  });
  call.hear('gcall:state', ({ state }) => {
    call.state = state;
    for (const { id, prio, screen, deaf, recording } of state?.participants ?? []) {
      const peer = call.peers.get(id);
      if (peer) Object.assign(peer, { prio: !!prio, screen: !!screen, deaf: !!deaf, recording: !!recording });
    }
    call.redraw();
  });
  call.hear('gcall:error', ({ error }) => call.end(false, error));
  call.hear('gcall:ended', ({ reason }) => {
    call.end(false, own(WHY, reason ?? '') ?? (call.mode === 'stream' ? 'Эфир завершён' : 'Звонок завершён'));
  });
}
