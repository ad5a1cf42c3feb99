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
    /** Somebody is called: all devices ring, also by push. */
    calling: { call: string; chat_id: number; from: UserRow; video: boolean; lasts: number };
    /** A call stops ringing: it was answered or has ended. With `user_id`, only for this person, who has joined a group call. */
    'ring over': { call: string; chat_id: number; user_id?: number };
  }
}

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
