import { MOST_OF } from '#common/limits';
import { canForward } from '#common/messages/kinds';
import * as check from '../base/check';
import { Refusal, refuse } from '../base/refusal';
import type { OwnCall } from '../base/routes';
import type { Service } from '../base/service';
import { mayWrite, ownChat } from '../chats/access';
import { allows } from '../people/privacy';
import { seenMessage } from './access';
import { kindOf } from './kinds';
import { messageFor } from './records';
import { say } from './saying';
import { sentFor } from './sending';

type Seen = ReturnType<typeof seenMessage>;
type Place = ReturnType<typeof ownChat>;

/** Requests to forward messages. */
export function passing(service: Service): void {
  const { db, routes } = service;

  const targetsOf = ({ me, body }: OwnCall): Place[] => {
    const targets = check.ids(body.chat_ids, 'Чаты', 20).map((one) => ownChat(service, one, me));
    for (const target of targets) mayWrite(service, target.chat, target.member);
    return targets;
  };

  const passOn = ({ message, chat }: Seen, targets: readonly Place[], { me, body }: OwnCall): number[] => {
    if (!canForward(message)) refuse(400, 'Это сообщение нельзя переслать');
    const { type, text } = message;
    const media = kindOf(service, type)?.copied?.(message) ?? message.media;
    const author = chat.type === 'channel' ? undefined : db.get('users', message.sender_id);
    const { imported, sender } = messageFor(service, message, me.id);
    // The id links to the author's profile. Imported messages get none: nobody knows whether that person wrote them.
    const link = author && !imported && allows(service, author, me.id, 'forwards') ? author.id : undefined;
    const from = message.forward_from ?? { name: (imported ? sender : author)?.name ?? chat.title, id: link };
    const forward_from = imported ? { name: `${from.name} · импорт` } : from;
    return targets.map((target) => {
      const draft = { chat_id: target.chat.id, sender_id: me.id, type, text, media, forward_from };
      return say(service, target, draft, body).id;
    });
  };

  const passOnOne = (call: OwnCall & { id: number }): number[] => passOn(seenMessage(service, call.id, call.me), targetsOf(call), call);
  routes.keyed('POST /api/messages/:id/forward', passOnOne, (sent, { me }) => sent.map((id) => sentFor(service, id, me)));

  /** A message that was deleted meanwhile is skipped, and the others are forwarded. */
  const seenOrGone = ({ me }: OwnCall, id: number): Seen | [] => {
    try {
      return seenMessage(service, id, me);
    } catch (error) {
      if (error instanceof Refusal && error.status === 404) return [];
      throw error;
    }
  };

  // All are forwarded in order, or none.
  routes.keyed(
    'POST /api/messages/forward',
    (call) => {
      const targets = targetsOf(call);
      const ids = check.ids(call.body.ids, 'Сообщения', MOST_OF.forwarded);
      const there = ids.flatMap((id) => seenOrGone(call, id));
      if (!there.length) refuse(404, 'Сообщение не найдено');
      for (const seen of there) passOn(seen, targets, call);
      return { gone: ids.length - there.length };
    },
    (made) => made,
  );
}
