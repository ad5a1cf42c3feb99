import type { Service } from '../base/service';
import { type MediaServer, mediaServer, roomName, sign, sourcesOf } from './mediaserver';
import { roomsOf } from './rooms';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has come to a call of many or left it, or may do more or less there. */
    'talk changes': { chat_id: number };
  }
}

/** Somebody in a room of the media server. Its version decides which of the two names the field has. */
interface Guest {
  identity: string;
  permission?: { canPublishSources?: string[]; can_publish_sources?: string[] };
}

/** The token that lets somebody into a room can't be taken back. So often (ms) those who may no longer be there are put out. */
const LOOKS_EVERY = 15_000;
const PATIENCE = 5000;

/** Asks the media server for something in one of its rooms. What isn't there any more is nothing to worry about. */
async function order<T>(
  { url, key, secret }: MediaServer,
  what: string,
  body: { room: string; [field: string]: unknown },
): Promise<Partial<T>> {
  const now = Math.floor(Date.now() / 1000);
  const token = sign({ iss: key, nbf: now - 60, exp: now + 60, video: { roomAdmin: true, room: body.room } }, secret);
  const answer = await fetch(new URL(`/twirp/livekit.RoomService/${what}`, url.replace(/^ws/, 'http')), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(PATIENCE),
  });
  if (answer.status === 404) return {};
  if (!answer.ok) throw new Error(`${what}: ${answer.status}`);
  return answer.json();
}

/** Tells the media server who is in a call, and what they may send by now: their token only says what held when they came. */
export function mediaRights(service: Service): void {
  const { db, events, print, signal } = service;
  /** The calls whose rooms are to be compared. One that has ended stays here until its room is empty. */
  const due = new Set<number>();
  let works = false;
  let told = false;

  const keepTo = async (server: MediaServer, id: number) => {
    const room = roomName(id);
    const { participants = [] } = await order<{ participants: Guest[] }>(server, 'ListParticipants', { room });
    await Promise.all(
      participants.map(async ({ identity, permission }) => {
        const one = roomsOf(service).get(id)?.people.get(Number(identity));
        if (!one) return order(server, 'RemoveParticipant', { room, identity });
        const sources = sourcesOf(one).map((source) => source.toUpperCase());
        const has = permission?.canPublishSources ?? permission?.can_publish_sources ?? [];
        if (has.length === sources.length && sources.every((source) => has.includes(source))) return;
        const may = { can_subscribe: true, can_publish: sources.length > 0, can_publish_data: false, can_publish_sources: sources };
        return order(server, 'UpdateParticipant', { room, identity, permission: may });
      }),
    );
  };

  const work = async () => {
    const server = mediaServer(service);
    if (!server) return due.clear();
    if (works) return;
    works = true;
    while (due.size && !signal.aborted) {
      const ids = [...due];
      due.clear();
      const done = await Promise.allSettled(ids.map((id) => keepTo(server, id)));
      const failed = done.flatMap((one, at) => (one.status === 'rejected' ? [{ id: ids[at], reason: one.reason }] : []));
      if (!failed.length) continue;
      if (!told) print(`The media server doesn't hear who may do what: ${failed[0].reason}`);
      told = true;
      for (const { id } of failed) due.add(id);
      break;
    }
    works = false;
  };

  events.on('talk changes', ({ chat_id }) => {
    if (!mediaServer(service)) return;
    due.add(chat_id);
    db.afterwards(() => void work());
  });
  const looks = setInterval(() => {
    if (db.closed || !mediaServer(service)) return;
    for (const id of roomsOf(service).keys()) due.add(id);
    void work();
  }, LOOKS_EVERY).unref();
  signal.addEventListener('abort', () => clearInterval(looks));
}
