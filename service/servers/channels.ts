/*
 * Arranges a server's channels and categories and changes who may use them. Requests first check
 * the member's rights, then reconcile what the client sent with what is stored, since others may
 * have changed it meanwhile, and end by logging and telling the clients. A category is known by
 * its name alone: channels refer to it by that name and, without overwrites of their own, follow
 * its rights. So renaming, deleting or leaving a category must update the channels too.
 */
import { LENGTHS } from '#common/limits';
import type { Layout } from '#common/records/server';
import * as check from '../base/check';
import { merged } from '../base/merged';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { logOnServer } from '../chats/audit';
import { ChatRights, needOwn, rightsOf, type Topic } from '../chats/rights';
import type { Category, ChatRow, TopicFields } from '../chats/tables';
import { LONGEST_WAIT } from '../community/rules';
import type { UserRow } from '../people/tables';
import { addTopic } from '../topics';
import { changeTopic, setTopic } from '../topics/changing';
import { tellAccess, tellTopics } from '../topics/records';
import { changedIn, overwritesFrom } from './overwrites';
import { channelsFor, serverFor, serverOf, serverRecord } from './records';

const KINDS = ['text', 'voice', 'video', 'announce'] as const;
/**
 * Applies to the request and again to the merged result.
 */
const MOST_CATEGORIES = 50;

const category = (value: unknown): string => check.text(value, 'Категория', LENGTHS.category, 1);

/**
 * Merges a changed order of categories. The client made `wanted` out of `seen`: what others have added, renamed or deleted since
 * stays. A category with a new name in the same place was renamed, and keeps its rights.
 */
function categoriesFrom(before: Category[], seen: string[], wanted: string[]): { categories: Category[]; renamed: Map<string, string> } {
  // Places can be compared only while both lists are equally long. With seen [A, B] and wanted [A,
  // C], B became C; with wanted [A, C, D], B was deleted and C and D are new. A category that
  // somebody else has removed meanwhile can't be renamed.
  const isRenamed = (name: string, at: number) =>
    seen.length === wanted.length && !wanted.includes(name) && !seen.includes(wanted[at]) && before.some((one) => one.name === name);
  const renamed = new Map(seen.filter(isRenamed).map((name) => [name, wanted[seen.indexOf(name)]]));
  // Drops what the client saw and left out, and keeps what it never saw.
  const now = before
    .filter(({ name }) => !seen.includes(name) || wanted.includes(name) || renamed.has(name))
    .map(({ name, overwrites }) => ({ name: renamed.get(name) ?? name, overwrites }));
  const known = new Map(now.map((one) => [one.name, one]));
  // A wanted name that was seen but is no longer known was deleted by somebody else, and isn't
  // brought back. One that is neither seen nor known is new and starts without overwrites.
  const categories = wanted.filter((name) => known.has(name) || !seen.includes(name)).map((name) => known.get(name) ?? { name });
  // Categories that the client hasn't seen stay behind the one before them.
  now.forEach((one, at) => {
    // For the first category indexOf gives -1, so it goes to the front. With now [A, X, B], where
    // X is unseen, and wanted [B, A], X follows A: [B, A, X].
    if (!categories.includes(one)) categories.splice(categories.indexOf(now[at - 1]) + 1, 0, one);
  });
  return { categories, renamed };
}

/**
 * A channel without rights of its own takes those of its category along when it leaves it. Otherwise it would be open to everybody.
 */
function movedTo({ categories }: ChatRow, topic: Topic, category: string | null): TopicFields {
  // Looks the rights up in the chat as it was before the change, so it must get the old row: there
  // a deleted category still has its overwrites. A move into another category copies nothing, as
  // the channel then follows the new one.
  const followed = topic.overwrites ? undefined : categories?.find(({ name }) => name === topic.category)?.overwrites;
  return category === null && followed ? { category, overwrites: followed } : { category };
}

/** Requests to arrange the channels and categories of a server. */
export function channels(service: Service): void {
  const { db, routes } = service;

  // A hidden channel gets the same answer as one that doesn't exist, so the reply doesn't reveal
  // it.
  const seenChannel = (chatId: number, id: number, me: UserRow) => {
    const found = serverFor(service, chatId, me, 'manage_channels');
    const rights = new ChatRights(service, found.chat);
    const topic = rights.topics.get(id);
    if (!topic || !rights.sees(found.member, id)) refuse(404, 'Канал не найден');
    return { ...found, rights, topic };
  };
  // Null means no category and is allowed.
  const knownCategory = (chat: ChatRow, value: unknown): string | null =>
    value === null || chat.categories?.some(({ name }) => name === value) ? (value as string | null) : refuse(404, 'Такой категории нет');

  routes.on('GET /api/servers/:id', ({ me, id }) => {
    const { chat, member } = serverOf(service, id, me);
    return serverRecord(service, chat, member);
  });

  routes.on('POST /api/servers/:id/layout', ({ me, id, body }) => {
    const { chat, member } = serverFor(service, id, me, 'manage_channels');
    const names = check.list(body.categories, 'Категории', MOST_CATEGORIES).map(category);
    // Names serve as keys, so two equal ones would leave it unclear which rights a channel
    // follows.
    if (new Set(names).size < names.length) refuse(400, 'Такая категория уже есть');
    const before = chat.categories ?? [];
    const seen = body.seen ? check.fields(body.seen, 'Форма') : undefined;
    // Without `seen` the current names are taken as seen, so a category left out of the request is
    // deleted.
    const had = seen ? check.list(seen.categories, 'Категории', MOST_CATEGORIES).map(category) : before.map(({ name }) => name);
    const { categories, renamed } = categoriesFrom(before, had, names);
    // Unseen categories were added in the merge, so the result can be longer than the request.
    if (categories.length > MOST_CATEGORIES) refuse(400, `Категорий может быть до ${MOST_CATEGORIES}`);
    // The category each channel had when the client loaded the form, to tell a move by this client
    // from an outdated value.
    const stood = new Map(
      check.list(seen?.channels ?? [], 'Каналы', 1000).map((one) => {
        const { id, category: name } = check.fields(one, 'Канал');
        return [id, name];
      }),
    );
    const rights = new ChatRights(service, chat);
    const sent = new Map(
      (check.list(body.channels ?? [], 'Каналы', 1000) as Layout['channels'])?.map((one) => {
        const { id, position, category: name } = check.fields(one, 'Канал');
        return [check.id(id, 'Канал'), { position: check.id(position, 'Место'), name }];
      }),
    );
    // Channels that the client doesn't know stay in their places. The others fill the rest in the new order.
    const all = [...rights.topics.values()];
    // Channels hidden from the member are left out even if the request names them.
    const moved = all
      .filter(({ id }) => sent.has(id) && rights.sees(member, id))
      .sort((a, b) => (sent.get(a.id)?.position ?? 0) - (sent.get(b.id)?.position ?? 0));
    const isMoved = new Set(moved);
    const next = moved.values();
    // Fills the places of moved channels in turn. With [a, h, b, c], where h is hidden, and the
    // sent order c, a, b, the result is [c, h, a, b]. There are as many moved channels as places
    // for them, so the iterator doesn't run out.
    const order = all.map((topic) => (isMoved.has(topic) ? (next.next().value as Topic) : topic));
    order.forEach((topic, at) => {
      const place = sent.get(topic.id);
      // A channel that the client hasn't moved stays in its category, even if somebody else has moved it since.
      const named = isMoved.has(topic) && !(stood.has(topic.id) && stood.get(topic.id) === place?.name) ? place?.name : topic.category;
      // The name may be from before a renaming in this same request, so it is translated first.
      const wanted = typeof named === 'string' ? (renamed.get(named) ?? named) : null;
      const stands = categories.some(({ name }) => name === wanted);
      // Positions start at 1 and are written for all channels, including those that kept their
      // place. A channel whose category is gone ends up without one, and movedTo saves the rights
      // it followed. This has to happen before the new categories are stored.
      setTopic(service, chat, topic.id, { position: at + 1, ...movedTo(chat, topic, stands ? wanted : null) });
    });
    const changed = db.change('chats', db.get('chats', id) as ChatRow, { categories });
    logOnServer(service, id, 'channels_layout', me);
    // With the category, a channel's rights may have changed.
    const now = new ChatRights(service, changed).topics;
    if (all.some(({ id: one, category = null }) => (now.get(one)?.category ?? null) !== category)) tellAccess(service, id);
    else tellTopics(service, id);
    return serverRecord(service, changed, member);
  });

  routes.keyed('POST /api/servers/:id/channels', ({ me, id, body }) => {
    const { chat, member } = serverFor(service, id, me, 'manage_channels');
    const topic = addTopic(service, chat, me, {
      title: check.text(body.title, 'Название канала', LENGTHS.channel, 1),
      about: check.text(body.about, 'Описание', LENGTHS.channelAbout),
      kind: check.oneOf(body.kind ?? 'text', KINDS, 'Вид канала'),
      category: knownCategory(chat, body.category ?? null),
    });
    logOnServer(service, id, 'channel_create', me, { target: topic.title, topic_id: topic.id });
    tellTopics(service, id);
    return channelsFor(service, chat, member).find((channel) => channel.id === topic.id);
  });

  routes.on('PATCH /api/servers/:id/channels/:channel_id', ({ me, id, channel_id, body }) => {
    const { chat, member, rights, topic } = seenChannel(id, channel_id, me);
    // Holds just the fields present in the request, so a missing field stays as it is.
    const changes: TopicFields = {};
    if ('title' in body) changes.title = check.text(body.title, 'Название канала', LENGTHS.channel, 1);
    if ('about' in body) changes.about = check.text(body.about, 'Описание', LENGTHS.channelAbout);
    // This may put overwrites into the changes. If the request has its own, they replace these
    // further down, so this step must come first.
    if ('category' in body) Object.assign(changes, movedTo(chat, topic, knownCategory(chat, body.category ?? null)));
    if ('slowmode' in body) changes.slowmode = Math.min(check.id(body.slowmode, 'Медленный режим'), LONGEST_WAIT);
    if ('user_limit' in body) changes.user_limit = Math.min(check.id(body.user_limit, 'Лимит участников'), 99);
    if ('nsfw' in body) changes.nsfw = check.flag(body.nsfw, 'Канал 18+');
    if ('overwrites' in body) {
      const known = rights.overwritesOf(topic);
      // Null removes all exceptions, and must not remove any that the client hasn't seen.
      if (body.overwrites === null && body.seen && changedIn(known, overwritesFrom(check.fields(body.seen, 'Форма').overwrites)).size)
        refuse(409, 'Права канала только что изменились. Посмотрите их ещё раз');
      // The client's overwrites are merged with the known ones, so exceptions are compared with
      // the current state before they are stored.
      changes.overwrites = overwritesFrom(merged(body, { overwrites: known }).overwrites);
      // The channel may get what its category already gives, whatever rights the member has.
      needOwn(rightsOf(service, chat, member), changedIn(known, rights.overwritesOf({ ...topic, ...changes })));
    }
    changeTopic(service, { chat, id: channel_id, by: me }, changes, 'overwrites' in body ? 'channel_access' : 'channel_update');
  });

  routes.on('POST /api/servers/:id/categories/overwrites', ({ me, id, body }: { me: UserRow; id: number; body: Body }) => {
    const { chat, member } = serverFor(service, id, me, 'manage_channels');
    // A missing or null category becomes an empty name, which is looked up like any other instead
    // of passing as "no category".
    const name = knownCategory(chat, body.category ?? '') as string;
    const rights = new ChatRights(service, chat);
    if (!rights.seesCategory(member, name)) refuse(403, 'Каналы этой категории от вас скрыты: их права меняют те, кто их видит');
    const own = rightsOf(service, chat, member);
    const known = chat.categories?.find((one) => one.name === name)?.overwrites;
    const overwrites = overwritesFrom(merged(body, { overwrites: known }).overwrites ?? null) ?? undefined;
    // Just the differences must lie within the member's own rights, so exceptions beyond them may
    // stay if they are untouched.
    needOwn(own, changedIn(known, overwrites));
    db.change('chats', chat, { categories: chat.categories?.map((one) => (one.name === name ? { name, overwrites } : one)) });
    // Anything but a literal true leaves the channels' own overwrites alone.
    for (const topic of body.sync === true ? rights.topics.values() : []) {
      // Hidden channels keep their rights.
      if (topic.category !== name || !topic.overwrites || !rights.sees(member, topic.id)) continue;
      // Giving up its own overwrites changes a channel's rights as well, so each channel is
      // compared with the new category separately.
      needOwn(own, changedIn(topic.overwrites, overwrites));
      // Null makes the channel follow its category from now on, including later changes there.
      setTopic(service, chat, topic.id, { overwrites: null });
    }
    logOnServer(service, id, 'category_access', me, { target: name });
    tellAccess(service, id);
  });
}
