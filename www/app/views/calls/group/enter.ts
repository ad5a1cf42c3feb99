import { bus } from '#core/bus';
import { relays } from '../media/relays';
import type { GroupCall } from './call';
import { Mesh } from './mesh';

/** Opens what the user sends and comes in. Fails without a microphone; the service may still refuse. */
export async function enter(call: GroupCall, withCamera: boolean): Promise<void> {
  const { signal } = call;
  const ways = await relays();
  if (!call.viewer) await call.devices.open(withCamera);
  signal.throwIfAborted();
  // Everything listens before the service can answer.
  call.transport = new Mesh(call, ways);
  call.hear('gcall:joined', (answer) => {
    call.mode = answer.mode;
    call.hostId = answer.host;
    // What was taken away once isn't given back during the call.
    if (answer.can_speak === false) call.noSpeak = true;
    if (answer.can_vad === false) call.canVad = false;
    if (answer.can_video === false) call.canVideo = false;
    if (answer.can_stream === false) call.canStream = false;
    if (!call.canStream) call.devices.share(null);
    call.changed();
    // Whoever comes back may have been forgotten.
    call.tellMedia(true);
  });
  call.hear('gcall:state', ({ state }) => {
    call.state = state;
    for (const { id, prio } of state?.participants ?? []) {
      const peer = call.peers.get(id);
      if (peer) peer.prio = !!prio;
    }
    call.redraw();
  });
  call.hear('gcall:ended', () => call.end(false));
  call.hear('gcall:error', () => call.end(false));
  bus.on('ws:open', () => call.join(false), { signal });
  call.since = Date.now();
  call.join(false);
}
