import { bus } from '#core/bus';
import { state } from '#core/state';
import { toast } from '#kit/toast';
import { relays } from '../media/relays';
import { phone } from '../phone';
import type { GroupCall } from './call';
import { Mesh } from './mesh';

/** Opens what the user sends and comes in. Fails without a microphone; the service may still refuse. */
export async function enter(call: GroupCall, withCamera: boolean): Promise<void> {
  const { signal } = call;
  const [ways] = await Promise.all([relays(), !call.viewer && call.devices.open(withCamera)]);
  signal.throwIfAborted();
  phone.start(call, call.title);
  phone.speak(call, true);
  call.sound('selfjoin');
  // Everything listens before the service can answer.
  const joined = follow(call);
  call.transport = new Mesh(call, ways);
  bus.on('ws:open', () => call.join(false, joined()), { signal });
  call.since = Date.now();
  call.join(false);
}

/** Keeps to what the service says about the call. The returned function tells whether the user was let in. */
function follow(call: GroupCall): () => boolean {
  let joined = false;
  const told = new Set<string>();
  const tell = (text: string) => {
    // Every lost line brings the same answer again.
    if (!told.has(text)) toast(text, 4000);
    told.add(text);
  };

  call.hear('gcall:joined', (answer) => {
    joined = true;
    const { devices } = call;
    const hosts = answer.host === state.me?.id;
    if (answer.mode === 'stream' && hosts === call.viewer) {
      // Whoever came to watch finds nobody there, and must not go on air without having wanted to.
      if (hosts) return call.end(true, 'Эфир завершён');
      call.viewer = true;
      devices.close();
    }
    call.mode = answer.mode;
    call.hostId = answer.host;
    // What was taken away once isn't given back during the call.
    if (answer.can_speak === false && !call.viewer) {
      call.noSpeak = true;
      tell('В этом канале вы можете только слушать');
    }
    if (answer.can_vad === false && !call.viewer) {
      call.canVad = false;
      tell('В этом канале можно говорить только в режиме рации — держите клавишу или кнопку');
    }
    if (answer.can_video === false) {
      call.canVideo = false;
      if (devices.cameraOn) tell('В этом канале вам нельзя включать камеру');
    }
    if (answer.can_stream === false) {
      call.canStream = false;
      devices.share(null);
    }
    if (answer.timeout) tell('У вас тайм-аут — говорить пока нельзя');
    call.changed();
    // Whoever comes back may have been forgotten.
    call.tellMedia(true);
  });
  call.hear('gcall:state', ({ state }) => {
    call.state = state;
    for (const { id, prio, screen, deaf } of state?.participants ?? []) {
      const peer = call.peers.get(id);
      if (peer) Object.assign(peer, { prio: !!prio, screen: !!screen, deaf: !!deaf });
    }
    call.redraw();
  });
  call.hear('gcall:error', ({ error }) => call.end(false, error));
  call.hear('gcall:ended', ({ reason }) => {
    const over = call.mode === 'stream' ? 'Эфир завершён' : 'Звонок завершён';
    call.end(false, reason === 'kicked' ? 'Вас отключили от голосового канала' : over);
  });
  return () => joined;
}
