import type { Area } from '../base/service';
import { seenChat } from '../chats/access';
import { deleting } from './deleting';
import { pageOf } from './history';
import { kinds } from './media';
import { numberNow } from './moving';
import { passing } from './passing';
import { pinning } from './pinned';
import { reactions } from './reactions';
import { reading } from './reading';
import { messageFor } from './records';
import { notes, seedTalks, talks } from './seed';
import { sending } from './sending';
import { steps } from './tables';

export default {
  needs: ['chats', 'uploads'],
  steps,
  start(service) {
    service.routes.on('GET /api/chats/:id/messages', ({ me, id, query }) => {
      const { chat, member } = seenChat(service, id, me);
      return pageOf(service, chat, member, query).map((message) => messageFor(service, message, me.id));
    });
    service.routes.renumber('/api/messages/', (id) => numberNow(service, id));
    sending(service);
    passing(service);
    reactions(service);
    deleting(service);
    pinning(service);
    reading(service);
  },
  kinds,
  talks,
  notes,
  seed: seedTalks,
} satisfies Area;
