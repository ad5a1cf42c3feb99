import type { Area } from '../base/service';
import { ChatRights } from '../chats/rights';
import { coming } from './coming';
import { keeping } from './keeping';
import { mainOf, waiting } from './links';
import { steps } from './tables';

/** Invitation links, and requests to join. */
export default {
  needs: ['roles'],
  steps,
  start(service) {
    coming(service);
    keeping(service);
    service.events.on('chat record', ({ record, chat, member }) => {
      if (!member || chat.pair || !new ChatRights(service, chat).of(member).has('invite_users')) return;
      // Without a host: the reader may use another address of the service next time.
      record.invite_link = `/+${mainOf(service, chat.id).code}`;
      record.join_requests = waiting(service, chat.id);
    });
  },
} satisfies Area;
