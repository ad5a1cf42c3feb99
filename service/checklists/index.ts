/*
 * Adds messages whose media is a list of items to tick. `checkList` turns what was sent into
 * numbered items; later, one route toggles or adds an item, stores a new media object in the
 * message and tells the readers. `toggle` and `add` leave the array they get untouched. When
 * nothing changes, `toggle` returns that same array, and the route stops by comparing the two.
 */
import { LENGTHS, MOST_OF } from '#common/limits';
import type { ChecklistItem, ChecklistMedia } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body, OwnCall } from '../base/routes';
import type { Area, Service } from '../base/service';
import { mayWrite } from '../chats/access';
import { tellReaders } from '../chats/members';
import { ownMessage, seenMessage } from '../messages/access';
import { messageFor, messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import type { UserRow } from '../people/tables';

const wording = (text: unknown): string => check.text(text, 'Пункт', LENGTHS.item, 1);

/**
 * Ids count from 1 in the order sent, so the second of two items gets 2. Both permissions are on
 * unless exactly `false` arrives; a missing one counts as yes.
 */
function checkList(_: Service, sent: Body): ChecklistMedia {
  const items = check.list(sent.items, 'Список', MOST_OF.items).map((text, at) => ({ id: at + 1, text: wording(text) }));
  if (!items.length) refuse(400, 'Добавьте хотя бы один пункт');
  return {
    title: check.text(sent.title, 'Название', LENGTHS.checklist) || 'Список дел',
    items,
    others_mark: sent.others_mark !== false,
    others_add: sent.others_add !== false,
  };
}

/** Sets an item to `done`, or toggles it without a value. Nothing changes when somebody else was faster. */
function toggle(items: ChecklistItem[], body: Body, { id, name }: UserRow): ChecklistItem[] {
  const item = items.find((one) => one.id === body.item) ?? refuse(404, 'Такого пункта нет');
  const done = typeof body.done === 'boolean' ? body.done : !item.done_by;
  // If `done: true` arrives for an item that is already ticked, the first person stays in
  // `done_by`.
  if (done === !!item.done_by) return items;
  // Built from `id` and `text` alone, so unticking drops `done_by` and `done_name`: spreading
  // `false` adds nothing.
  const changed = { id: item.id, text: item.text, ...(done && { done_by: id, done_name: name }) };
  return items.map((one) => (one === item ? changed : one));
}

function add(items: ChecklistItem[], text: unknown): ChecklistItem[] {
  if (items.length >= MOST_OF.items) refuse(400, `В списке не больше ${MOST_OF.items} пунктов`);
  // One more than the highest id: after 1, 2 and 5 comes 6, where the length would give 4. The
  // leading 0 makes an empty list start at 1.
  return [...items, { id: Math.max(0, ...items.map(({ id = 0 }) => id)) + 1, text: wording(text) }];
}

function start(service: Service): void {
  const { db, events, routes } = service;

  // In a forwarded copy, all items are open again.
  events.on('sending', ({ draft }) => {
    if (draft.type !== 'checklist') return;
    const media = draft.media as ChecklistMedia;
    draft.media = { ...media, items: media.items?.map(({ id, text }) => ({ id, text })) };
  });

  const change = ({ me, id, body }: OwnCall & { id: number }): void => {
    const { message, chat, member } = ownMessage(service, id, me);
    mayWrite(service, chat, member, message.topic_id);
    if (message.type !== 'checklist') refuse(400, 'Это не чек-лист');
    const media = message.media as ChecklistMedia;
    const { items = [], others_mark, others_add } = media;
    const adds = check.oneOf(body.action, ['toggle', 'add'], 'Действие') === 'add';
    // The author may do both. Others need the permission for the very action that they ask for.
    if (message.sender_id !== me.id && !(adds ? others_add : others_mark)) refuse(403, 'Этот список меняет только автор');
    const changed = adds ? add(items, body.text) : toggle(items, body, me);
    // `add` builds a new array, so only a toggle without effect ends here, with no write and no
    // event.
    if (changed === items) return;
    // Only an addition brings new words. `saying` is told before the write, `worded` after it with
    // the changed row.
    if (adds) events.tell('saying', { chat, member, topic_id: message.topic_id, text: String(body.text), isNew: false });
    const now = db.change('messages', message, { media: { ...media, items: changed } });
    tellReaders(service, message, 'message_edit', messageForEach(service, now));
    if (adds) events.tell('worded', now);
  };
  // The answer reads the message again, so it shows the stored state even when `change` returned
  // early.
  routes.keyed('POST /api/messages/:id/checklist', change, (_, { me, id }) =>
    messageFor(service, seenMessage(service, id, me).message, me.id),
  );
}

/** The ticked items in the first data, and who has done them. */
const DONE: Record<string, string> = { Аптечка: 'lena', 'Купить газ для горелки': 'ilya', 'Проверить палатку': 'gleb' };

export default {
  needs: ['messages'],
  start,
  kinds: { checklist: { check: checkList } },
  notes: {
    // `Trip | Tent | Gas` gives the title `Trip` and the items `Tent` and `Gas`.
    checklist: (_, value) => {
      const [title, ...items] = value.split(' | ');
      return ['checklist', { title, items }];
    },
  },
  seed(seed) {
    const { db } = seed.service;
    for (const message of db.all<MessageRow>`SELECT * FROM messages WHERE type = 'checklist'`) {
      const media = message.media as ChecklistMedia;
      const items = media.items?.map((item) => {
        const who = DONE[item.text] && seed.user(DONE[item.text]);
        return who ? { ...item, done_by: who.id, done_name: who.name } : item;
      });
      db.change('messages', message, { media: { ...media, items } });
    }
  },
} satisfies Area;
