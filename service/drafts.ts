/*
 * Stores unsent texts and announces their changes to the writer. A draft's key is the id of the
 * writer's membership, so each member has at most one per chat.
 */
import { ownChat } from './access';
import * as check from './check';
import type { Service } from './service';

/** What somebody began to write goes with them to their other devices. */
export function drafts(service: Service): void {
  const { data, realtime, routes } = service;

  routes.on('GET /api/drafts', ({ me }) =>
    [...data.drafts.values()]
      .filter((draft) => draft.user_id === me.id)
      .map(({ chat_id, text, reply_to }) => ({ chat_id, text, reply_to })),
  );

  routes.on('PUT /api/drafts/:id', ({ me, id, body, session }) => {
    const { member } = ownChat(service, id, me);
    const text = check.text(body.text, 'Черновик', 10_000);
    const reply_to = body.reply_to ? check.id(body.reply_to, 'Сообщение') : null;
    // A missing draft counts as empty text, so clearing what isn't there neither stores nor sends
    // anything.
    if ((data.drafts.get(member.id)?.text ?? '') === text) return;
    if (text) data.drafts.put({ id: member.id, chat_id: id, user_id: me.id, text, reply_to });
    else data.drafts.delete(member.id);
    realtime.send([me.id], 'draft', { chat_id: id, text }, session);
  });
}
