/*
 * Starts the chats area: brings stored rights up to date, then registers the log's route and the
 * typing frames.
 */
import type { Area } from '../base/service';
import type { UserRow } from '../people/tables';
import { auditing } from './audit';
import { privateChat } from './members';
import { learnRights } from './newrights';
import { steps } from './tables';
import { tellDoing } from './typing';

export default {
  needs: ['people'],
  steps,
  start(service) {
    // `learnRights` marks a right as known before it rewrites the maps. The transaction undoes
    // that mark if a later step fails, so the next start tries again.
    service.db.transaction(() => learnRights(service));
    auditing(service);
    service.realtime.hear('typing', ({ me, body }) => tellDoing(service, me, body));
  },
  seed({ service }) {
    // A chat with oneself is the saved messages.
    for (const { id } of service.db.all<UserRow>`SELECT * FROM users WHERE is_bot IS NOT TRUE ORDER BY id`) privateChat(service, id, id);
  },
} satisfies Area;
