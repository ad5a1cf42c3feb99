import type { Area } from '../base/service';
import type { UserRow } from '../people/tables';
import { groups } from './groups';
import { live } from './live';
import { mediaRights } from './mediarights';
import { ways } from './mediaserver';
import { pairs } from './pairs';
import { steps } from './tables';
import { watch } from './watch';

declare module '../base/service' {
  interface Happenings {
    /** A device rings, or would if the application ran there. */
    calling: { call: string; chat_id: number; from: UserRow; video: boolean; lasts: number };
    /**
     * A call rings no longer: somebody has answered, or nobody calls any more. With `user_id`, it has stopped for this person only,
     * who has joined a call of many.
     */
    'ring over': { call: string; chat_id: number; user_id?: number };
  }
}

/** People talk: one with one, many together, and one to many. */
export default {
  needs: ['messages', 'community', 'wallet'],
  steps,
  start(service) {
    pairs(service);
    groups(service);
    live(service);
    ways(service);
    mediaRights(service);
    watch(service);
  },
  seed({ service: { db } }) {
    db.run`UPDATE chats SET voice_room = 1 WHERE title = 'Поход на Ладогу'`;
  },
} satisfies Area;
