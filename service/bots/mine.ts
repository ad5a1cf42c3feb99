/*
 * Lets people make, edit, close and give away their own bots, and finds a bot by its token. A bot
 * is a row in `users` plus its settings in `own_bots`, which `settingsOf` adds when they are
 * lacking. Requests first pass `ownBot`, which proves ownership; edits then go through
 * `changeBot`, which checks the fields, stores them in the two tables and tells whoever sees a
 * difference. The owner gets the result as `botFor` builds it, with the token opened.
 */
import { LENGTHS } from '#common/limits';
import type { Bot as BotRecord, LoginCheck, MyBots } from '#common/records/bots';
import { closeAccount } from '../auth/closing';
import * as check from '../base/check';
import { asWork } from '../base/context';
import { merged } from '../base/merged';
import { ownOf } from '../base/own';
import { Refusal, refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { Sealing } from '../base/sealing';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { peerOf, privateChat } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { post, verb } from '../messages/posting';
import { bare, freeName } from '../people/names';
import { tellOthers } from '../people/presence';
import { isBlocked } from '../people/privacy';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { uploadedFace } from '../uploads/files';
import { chatForGiving } from '../wallet/transfers';
import { usersOf } from './audience';
import type { OwnBotRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A bot has a new owner: its token, webhook and running script end. */
    'bot given': UserRow;
    /** For the owner's record of a bot: areas add their fields. */
    'bot record': { record: BotRecord; bot: UserRow };
  }
}

/** Bots that one person can make. As many again can be given to them: those don't count as their own. */
const MOST = 20;
/**
 * The left join keeps bots that have no settings yet. For them `given` is null, and IS TRUE turns
 * that into false, so they count as made by their owner.
 */
const countOf = ({ db }: Service, owner: UserRow, given: boolean): number =>
  db.number`SELECT count(*) FROM users LEFT JOIN own_bots USING (id) WHERE owner_id = ${owner.id} AND (given IS TRUE) = ${given}`;
const COMMAND = /^[a-z0-9_]{1,32}$/;

const sealingOf = ownOf((service) => new Sealing(service));

/**
 * A new token, which begins with the bot's id. Only the sealed form is stored, so that a copy of the database doesn't reveal it.
 */
export function sealedToken(sealing: Sealing, { id }: { id: number }): { token: string; sealed: string } {
  // The id in front lets `botByToken` go straight to one row instead of opening the token of each
  // bot.
  const token = `${id}:${secret(26)}`;
  return { token, sealed: sealing.seal(Buffer.from(token)) };
}
/**
 * This stores nothing: the caller has to save the sealed form, or the token will never work.
 */
const newToken = (service: Service, bot: UserRow) => sealedToken(sealingOf(service), bot);

const opened = (service: Service, row: OwnBotRow): string => sealingOf(service).open(row.token).toString();

/** The settings of a person's bot. Old bots get theirs, with a token, on first use. */
export function settingsOf(service: Service, bot: UserRow): OwnBotRow {
  const { db } = service;
  // So even a request that only reads can write here, once for each bot.
  return db.get('own_bots', bot.id) ?? asWork(() => db.add('own_bots', { id: bot.id, token: newToken(service, bot).sealed }));
}

/** The bot's token, with which it signs in and signs data. */
export const tokenOf = (service: Service, bot: UserRow): string => opened(service, settingsOf(service, bot));

/** The bot with this token. */
export function botByToken(service: Service, token: string): UserRow | undefined {
  // Text without a number in front gives NaN, which becomes 0. For example, `12:abc` looks up bot
  // 12, and `abc` looks up 0.
  const row = service.db.get('own_bots', Number(token.split(':')[0]) || 0);
  // The id alone proves nothing, since anybody can know it, so the whole token has to match.
  return row && opened(service, row) === token ? service.db.get('users', row.id) : undefined;
}

/** The user's own bot with this id. */
export function ownBot({ db }: Service, id: number, me: UserRow): UserRow {
  const bot = db.get('users', id);
  // An unknown id, a person and somebody else's bot all get the same refusal, so the reply doesn't
  // tell which it was.
  return bot?.is_bot && bot.owner_id === me.id ? bot : refuse(404, 'У вас нет такого бота');
}

/**
 * Builds the record with the token readable, so it may go only to the owner. Other people get a
 * bot through the user records, which take just the menu from the settings.
 */
export function botFor(service: Service, bot: UserRow): BotRecord {
  const row = settingsOf(service, bot);
  const { id, name, username, cover = null, bio = '', bot_description = '', bot_commands: commands = [] } = bot;
  const record: BotRecord = {
    ...faceOf(service, bot),
    id,
    name,
    username,
    cover,
    commands,
    token: opened(service, row),
    users: usersOf(service, bot),
    pending_updates: 0,
    description: bot_description ?? '',
    about: bio ?? '',
    menu: row.menu ?? null,
    site: '',
    inline: !!row.inline,
    inline_placeholder: row.inline_placeholder ?? '',
    webhook: row.webhook ?? '',
  };
  // Listeners write into this same object, so they have to be told before it is returned.
  service.events.tell('bot record', { record, bot });
  return record;
}

/** Tells the owner's windows to load their bots again. */
export const tellOwner = ({ realtime }: Service, bot: UserRow): void => void (bot.owner_id && realtime.send([bot.owner_id], 'mybots', {}));

function botName(service: Service, value: unknown): string {
  const name = freeName(service.db, value, 'Логин');
  // Capitals count too: `Weather_BOT` passes.
  return /bot$/i.test(name) ? name : refuse(400, 'Логин бота заканчивается на «bot»');
}

/** A web address, or an empty text. */
export function webAddress(value: unknown, what: string): string {
  const text = check.text(value, what, LENGTHS.webAddress);
  // Text that can't be parsed gives null and so an empty protocol, which is refused like
  // `javascript:`. An empty text skips the check, because it is how an address is taken away.
  if (text && !/^https?:$/.test(URL.parse(text)?.protocol ?? '')) refuse(400, `${what}: начните с https:// или http://`);
  return text;
}

function commandsFrom(value: unknown): UserRow['bot_commands'] {
  // The list replaces the former one as a whole, and one bad command refuses all of it.
  const commands = check.list(value, 'Команды', 100).map((one) => {
    const { command, description } = check.fields(one, 'Команда');
    if (typeof command !== 'string' || !COMMAND.test(command)) refuse(400, 'Команда: латиница, цифры и _');
    // An empty description is replaced by the command, so that the menu has something to show.
    return { command, description: check.text(description, 'Описание', LENGTHS.command) || command };
  });
  // A set drops repeats, so it is smaller than the list only if a command occurs twice.
  if (new Set(commands.map(({ command }) => command)).size < commands.length) refuse(400, 'Такая команда уже есть');
  return commands;
}

/** Reads changes of a bot from a request: those of its user, and those of its settings. */
function changesFrom(service: Service, { bot_commands = [] }: UserRow, body: Body): { user: Partial<UserRow>; own: Partial<OwnBotRow> } {
  // Only fields present in the request get in. A missing field adds nothing and keeps its stored
  // value, while an empty one replaces it.
  const user: Partial<UserRow> = {
    ...('name' in body && { name: check.text(body.name, 'Имя бота', LENGTHS.bot, 1) }),
    ...('description' in body && { bot_description: check.text(body.description, 'Описание', LENGTHS.about) }),
    ...('about' in body && { bio: check.text(body.about, 'О боте', LENGTHS.botAbout) }),
    ...('avatar' in body && { avatar: uploadedFace(service, body.avatar, /^image\//, 'Фото бота') }),
    ...('cover' in body && { cover: uploadedFace(service, body.cover, /^image\//, 'Шапка бота') }),
    ...('commands' in body && { bot_commands: commandsFrom(merged(body, { commands: bot_commands }).commands) }),
  };
  // Kept apart from the fields above because these go to `own_bots`.
  const own: Partial<OwnBotRow> = {
    ...('webhook' in body && { webhook: webAddress(body.webhook, 'Webhook') }),
    ...('inline' in body && { inline: check.flag(body.inline, 'Inline-режим') }),
    ...('inline_placeholder' in body && { inline_placeholder: check.text(body.inline_placeholder, 'Подсказка', LENGTHS.inlineHint) }),
  };
  if ('menu' in body) {
    const { text, url } = body.menu ? check.fields(body.menu, 'Кнопка меню') : {};
    // Without an address there is no button: `menu` becomes null, which is different from a
    // request that doesn't mention the menu.
    const address = webAddress(url, 'Адрес');
    own.menu = address
      ? { type: 'web_app', text: check.text(text, 'Текст кнопки', LENGTHS.menu) || 'Открыть', web_app: { url: address } }
      : null;
  }
  return { user, own };
}

/** Changes a bot on behalf of its owner or of the bot itself. */
export function changeBot(service: Service, bot: UserRow, body: Body): UserRow {
  const { db, events, realtime } = service;
  // All fields are read before the first write, so a refusal of one leaves the bot as it was.
  const { user, own } = changesFrom(service, bot, body);
  // The badge was given for the old name.
  if (bot.verified && user.name !== undefined && user.name !== bot.name) user.verified = false;
  // Without changes the same object is kept, and the comparison with `bot` below relies on that to
  // tell whether others have something new to see.
  const changed = Object.keys(user).length ? db.change('users', bot, user) : bot;
  if (Object.keys(own).length) db.change('own_bots', settingsOf(service, bot), own);
  // Only a new address is told. An empty one, which turns the webhook off, is not.
  if (own.webhook) db.afterwards(() => events.tell('update waits', { bot_id: bot.id, moved: true }));
  // Only the owner sees the other settings.
  if (changed !== bot || 'menu' in own) tellOthers(service, changed);
  if ('menu' in own) {
    // A chat with a `pair` is a private one. Only the people in those chats hear of the menu;
    // members of the bot's groups don't.
    const chats = db.all<ChatRow>`SELECT chats.* FROM members JOIN chats ON chats.id = chat_id WHERE user_id = ${bot.id} AND pair IS NOT NULL`;
    realtime.send(
      chats.flatMap((chat) => peerOf(chat, bot.id) ?? []),
      'bot_menu',
      { bot_id: bot.id, menu: own.menu ?? null },
    );
  }
  // The owner is told even if only hidden settings have changed, because the record shows them.
  tellOwner(service, changed);
  return changed;
}

/** Requests to make and edit one's own bots. */
export function mine(service: Service): void {
  const { db, events, routes } = service;

  // Reads the settings directly and not through `settingsOf`, so looking at a user never creates
  // settings or a token.
  events.on('user record', ({ record, user }) => {
    if (user.is_bot) record.bot_menu = db.get('own_bots', user.id)?.menu ?? null;
  });

  routes.on('GET /api/mybots', ({ me }): MyBots => {
    const bots = db.all<UserRow>`SELECT * FROM users WHERE owner_id = ${me.id} AND gone IS NOT TRUE ORDER BY id`;
    // Gifts raise the limit by their own number, so they take no room: with 3 of them it is 23,
    // and 20 bots can still be made.
    return { bots: bots.map((bot) => botFor(service, bot)), limit: MOST + countOf(service, me, true) };
  });

  routes.on('GET /api/mybots/check', ({ query }): LoginCheck => {
    // The same check as on making a bot, so the form can't promise a username that is then refused
    // for its spelling. A refusal becomes an ordinary answer; other errors go on.
    try {
      botName(service, query.get('username'));
      return { ok: true };
    } catch (error) {
      if (error instanceof Refusal) return { ok: false, error: error.message };
      throw error;
    }
  });

  // The first function makes the bot and returns only its id. The second reads the bot again and
  // builds the reply from it.
  routes.keyed(
    'POST /api/mybots',
    ({ me, body }) => {
      // Bots received from others aren't counted here.
      if (countOf(service, me, false) >= MOST) refuse(400, `Можно создать не больше ${MOST} ботов`);
      const name = check.text(body.name, 'Имя бота', LENGTHS.bot, 1);
      const username = botName(service, body.username);
      // The remainder gives a colour from 0 to 7.
      const bot = db.add('users', { name, username, is_bot: true, owner_id: me.id, color: Date.now() % 8, last_seen: 0 });
      // Gives the bot its token right away.
      settingsOf(service, bot);
      const { description, avatar } = body;
      // Goes the same way as a later edit, so the same limits hold and the owner's windows are
      // told.
      changeBot(service, bot, { description, avatar });
      return bot.id;
    },
    (id, { me }) => botFor(service, ownBot(service, id, me)),
  );

  routes.on('GET /api/mybots/:id', ({ me, id }) => botFor(service, ownBot(service, id, me)));

  routes.on('PATCH /api/mybots/:id', ({ me, id, body }) => botFor(service, changeBot(service, ownBot(service, id, me), body)));

  // Used by the form in the bot's profile.
  routes.on('PATCH /api/bots/:id', ({ me, id, body }) => void changeBot(service, ownBot(service, id, me), body));

  routes.on('DELETE /api/mybots/:id', ({ me, id }) => {
    const bot = ownBot(service, id, me);
    closeAccount(service, bot);
    // The row was read before the closing, so it still names the owner to tell.
    tellOwner(service, bot);
  });

  routes.keyed('POST /api/mybots/:id/token', ({ me, id }) => {
    const bot = ownBot(service, id, me);
    const { token, sealed } = newToken(service, bot);
    // The old sealed token is overwritten, so from here on `botByToken` finds no match for it.
    db.change('own_bots', settingsOf(service, bot), { token: sealed });
    tellOwner(service, bot);
    return { token };
  });

  routes.on('POST /api/mybots/:id/transfer', ({ me, id, body }) => {
    const bot = ownBot(service, id, me);
    // The checks up to the change of owner go from the heir's existence to the heir's limit, so a
    // refused transfer leaves the bot with its owner.
    const heir = db.get('users', check.id(body.to_user_id, 'Новый владелец'));
    if (!heir || heir.gone) refuse(404, 'Пользователь не найден');
    if (heir.is_bot) refuse(400, 'Выберите человека, а не бота');
    if (heir.id === me.id) refuse(400, 'Это и так ваш бот');
    chatForGiving(service, me, heir);
    if (isBlocked(service, heir.id, bot.id)) refuse(403, `${bare(heir.name)} не хочет видеть этого бота`);
    // Gifts have a limit of their own, so nobody can use up the heir's room for making bots, nor
    // fill the list without end.
    if (countOf(service, heir, true) >= MOST) refuse(400, `${bare(heir.name)}: уже ${MOST} подаренных ботов, больше нельзя`);
    const given = db.change('users', bot, { owner_id: heir.id, verified: false });
    // The former owner knows the token and chose the webhook, so both end together with the
    // ownership. `given` moves the bot to the heir's gifts, and it stays set if the bot is passed
    // on again.
    db.change('own_bots', settingsOf(service, bot), { token: newToken(service, bot).sealed, webhook: '', given: true });
    events.tell('bot given', given);
    // `bot` still names the former owner and `given` the new one, so the windows of both load
    // their lists again.
    tellOwner(service, bot);
    tellOwner(service, given);
    const text = `Теперь я ваш бот: меня ${verb(me, 'передал')} вам ${me.name}. Мои настройки — в «Моих ботах»`;
    // The bot itself writes to the heir, so the gift shows up as a message from it.
    post(service, { chat_id: privateChat(service, heir.id, bot.id).id, sender_id: bot.id, type: 'text', text });
  });
}
