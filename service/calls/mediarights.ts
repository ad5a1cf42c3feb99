import type { Service } from '../base/service';
import { type MediaServer, mediaServer, roomName, sign, sourcesOf } from './mediaserver';
import { roomsOf } from './rooms';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has joined or left a group call, or has other rights there. */
    'talk changes': { chat_id: number };
  }
}

/** A participant in a room of the media server. The name of the field depends on its version. */
interface Guest {
  identity: string;
  permission?: { canPublishSources?: string[]; can_publish_sources?: string[] };
}

/** Tokens of the media server can't be revoked. So every so many ms, people who may no longer be in a room are removed. */
const LOOKS_EVERY = 15_000;
const PATIENCE = 5000;

/** Sends a command to the media server. A room or participant that doesn't exist any more is no error. */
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

/** Keeps the media server's rooms up to date: tokens only say what people could do when they joined. */
export function mediaRights(service: Service): void {
  const { db, events, print, signal } = service;
  /** Calls whose rooms must be compared. A call that has ended stays here until its room is empty. */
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
