/*
 * Fills an empty service with people, uploads, chats, messages and friendships, and logs the
 * passwords of the main accounts. Constants describe who exists and who talks to whom; the talks
 * themselves are read from text files. `seed` works in a fixed order, as each part needs ids from
 * the one before: users, then chats, then all messages sorted by time, then what each member has
 * read, then folders and friends. Maps from names to rows or ids link these parts.
 */
import { randomInt } from 'node:crypto';
import { copyFileSync, existsSync, readFileSync, statSync } from 'node:fs';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ChatType, Folder, MessageMedia, MessageType } from '../www/app/core/types';
import { privateChat } from './chats';
import { type ChatRow, type MemberRow, type MessageRow, pair, type UserRow } from './data';
import { type Line, readDialogue } from './dialogue';
import { checkMedia } from './media';
import { hashPassword } from './passwords';
import type { Service } from './service';
import { uploadFolder, uploadName } from './uploads';

/** What a first start begins with: a few people in the middle of their lives. Their talks lie in `seed/chats`. */

type Person = Partial<UserRow> & { name: string };

/**
 * The keys become usernames, and `who`, the friends and the scripts refer to people by them. The
 * order counts too: it sets the ids and how long ago somebody was last seen.
 */
const PEOPLE: Record<string, Person> = {
  anya: { name: 'Аня Ветрова', gender: 'f', color: 1, bio: 'Делаю сайты, собираю камни с дырочками', birth_date: '1996-05-14' },
  ilya: { name: 'Илья Кравцов', gender: 'm', color: 3, bio: 'Пишу про город и немного играю на гитаре', birth_date: '1994-11-02' },
  marina: { name: 'Марина Соколова', gender: 'f', color: 6, bio: 'Всегда в дороге' },
  gleb: { name: 'Глеб Новиков', gender: 'm', color: 4, bio: 'Знаю, где сухие дрова' },
  lena: { name: 'Лена Орлова', gender: 'f', color: 1, bio: 'Врач. Да, посмотрю' },
  sonya: { name: 'Соня Лисицына', gender: 'f', color: 2, bio: 'Рисую кнопки' },
  timur: { name: 'Тимур Ахметов', gender: 'm', color: 0, bio: 'Ищу кружку' },
  kostya: { name: 'Костя Мельник', gender: 'm', color: 5, bio: 'Фотограф, игротехник, компас' },
  viktor: { name: 'Виктор Ветров', gender: 'm', color: 4, bio: 'Дача' },
  oksana: { name: 'Оксана Рябова', gender: 'f', color: 7, bio: 'Хозяйка Борща' },
  pavel: { name: 'Павел Сергеевич', gender: 'm', color: 3, bio: 'По делу' },
  dina: { name: 'Дина Белова', gender: 'f', color: 6, bio: 'Дом 14, второй подъезд' },
};

/** The accounts whose passwords the first start prints. */
const MAIN = ['anya', 'ilya'];

/**
 * One chat of the seed. For private talks only `who`, `unread` and `places` have an effect beside
 * the file, since `privateChat` makes the chat itself.
 */
interface Talk {
  /**
   * The name of the script without `.txt`. Folders look up the chat by it as well.
   */
  file: string;
  type: ChatType;
  /** Who is there; the first one made it. */
  who: string;
  /**
   * Spread over the new row before `id`, `type`, `color` and `avatar`, so those four can't be set
   * here.
   */
  chat?: Partial<ChatRow>;
  /**
   * A picture with its ending `.jpg`, which is cut off before the name goes to `picture`.
   */
  avatar?: string;
  /** How many of the last messages somebody hasn't read. */
  unread?: Record<string, number>;
  /**
   * Fields laid over the member's row at the very end, so they win over the computed ones.
   */
  places?: Record<string, Partial<MemberRow>>;
}

/**
 * Each name in `who` must be a key of `PEOPLE` or `cricket`. A single name, as in `saved`, makes a
 * chat of that person with themselves.
 */
const TALKS: Talk[] = [
  {
    file: 'ladoga',
    type: 'group',
    who: 'gleb lena anya ilya marina timur sonya kostya',
    chat: { title: 'Поход на Ладогу', description: 'Три дня, два костра, одна гитара' },
    avatar: 'lake.jpg',
    unread: { anya: 3 },
    places: { anya: { pinned: 2 }, lena: { role: 'admin' } },
  },
  { file: 'saved', type: 'private', who: 'anya', places: { anya: { pinned: 1 } } },
  { file: 'notes', type: 'private', who: 'ilya' },
  { file: 'marina', type: 'private', who: 'anya marina' },
  { file: 'ilya', type: 'private', who: 'anya ilya' },
  { file: 'viktor', type: 'private', who: 'anya viktor', unread: { anya: 1 } },
  { file: 'sonya', type: 'private', who: 'anya sonya' },
  { file: 'timur', type: 'private', who: 'anya timur', unread: { timur: 1 } },
  { file: 'gleb', type: 'private', who: 'ilya gleb', unread: { ilya: 1 } },
  { file: 'bot', type: 'private', who: 'anya cricket' },
  {
    file: 'city',
    type: 'channel',
    who: 'ilya anya marina gleb lena sonya timur kostya oksana',
    chat: { title: 'Вечерний город', username: 'evening_city', is_public: true, description: 'Прогулки после работы', audience: 412 },
    avatar: 'city.jpg',
    unread: { anya: 4 },
    places: { anya: { muted: true } },
  },
  {
    file: 'house',
    type: 'group',
    who: 'pavel anya oksana lena dina',
    chat: { title: 'Соседи, дом 14', description: 'Объявления по дому. По делу' },
    unread: { anya: 2 },
    places: { anya: { muted: true, archived: true } },
  },
  {
    file: 'games',
    type: 'group',
    who: 'kostya dina oksana',
    chat: {
      title: 'Настолки по средам',
      username: 'wednesday_games',
      is_public: true,
      description: 'Играем в кафе на углу, новичков учим',
    },
  },
  {
    file: 'harbour',
    type: 'channel',
    who: 'marina sonya dina',
    chat: { title: 'Тихая гавань', username: 'quiet_harbour', is_public: true, description: 'Одна тихая песня в неделю', audience: 87 },
    avatar: 'night.jpg',
  },
];

/**
 * Functions instead of plain lists, because the ids of the chats are only known once the chats are
 * made.
 */
const FOLDERS: Record<string, (chat: (file: string) => number) => Folder[]> = {
  anya: (chat) => [
    { id: 'work', name: 'Работа', emoji: '💼', chats: [chat('sonya')], types: [] },
    { id: 'home', name: 'Семья', emoji: '🏠', chats: [chat('viktor')], types: [] },
    { id: 'fresh', name: 'Новое', emoji: '🔥', chats: [], types: ['unread'] },
  ],
  ilya: () => [{ id: 'channels', name: 'Каналы', emoji: '⭐', chats: [], types: ['channel'] }],
};

/**
 * Pairs in the order sender, receiver. These are accepted friendships; the ones in `ASKED` are
 * still open requests.
 */
const FRIENDS = 'anya marina, anya ilya, anya gleb, anya lena, anya sonya, anya timur, ilya gleb, ilya lena, ilya kostya';
const ASKED = 'dina anya, oksana ilya';

/** Levels of the two recordings, as a recorder would have measured them. */
const WAVES: Record<string, { duration: number; waveform: string }> = {
  birds: { duration: 9, waveform: '039558008888703854660007968405997800579790455666' },
  hum: { duration: 7, waveform: '055439866543654466655545439865543544366555544200' },
};

/**
 * Width and height by name. A picture that isn't listed counts as 1080 by 1080.
 */
const SIZES: Record<string, [w: number, h: number]> = {
  lake: [1280, 960],
  night: [1280, 720],
  city: [900, 1200],
};

/** Random, and still something that a person can type. */
function password(): string {
  // Leaves out `i`, `l`, `o`, `0` and `1`, which are easily mistaken for each other.
  const signs = 'abcdefghjkmnpqrstuvwxyz23456789';
  // The places 4 and 9 become dashes, which gives three groups of four random signs, like
  // `xxxx-xxxx-xxxx`.
  return Array.from({ length: 14 }, (_, at) => (at % 5 === 4 ? '-' : signs[randomInt(signs.length)])).join('');
}

/** Beside this file, or beside the sources when this is a built one. */
function seedFolder(): string {
  const here = fileURLToPath(new URL('.', import.meta.url));
  return [join(here, 'seed'), join(here, '../../service/seed')].find(existsSync) as string;
}

/**
 * Waits only twice: for the hashes before anything is written, and for the store at the end.
 * Another `await` in between would break the single piece that the writes form.
 */
export async function seed(service: Service): Promise<void> {
  const { data, log } = service;
  const { store } = data;
  const now = Date.now();
  const source = seedFolder();
  const users = new Map<string, UserRow>();
  // The cast hides a missing name: reading `.id` of the result then throws, so a wrong name in the
  // seed ends the start.
  const user = (name: string) => users.get(name) as UserRow;

  const passwords = new Map(MAIN.map((name) => [name, password()]));
  // Hashing is slow and asynchronous, so it is finished for all main accounts before the first row
  // is put.
  const hashes = new Map(await Promise.all([...passwords].map(async ([name, password]) => [name, await hashPassword(password)] as const)));

  // From here to the end nothing waits, so that all of it reaches the disk as one piece or not at all.
  for (const [at, [username, person]] of Object.entries(PEOPLE).entries()) {
    // The first person was here 4 minutes ago, the second 41, the third 78, so that they don't all
    // look alike.
    const row: UserRow = { ...person, id: store.next('users'), username, last_seen: now - (at * 37 + 4) * 60_000 };
    // Only the main accounts get an address and a password. The others have neither to sign in
    // with.
    if (hashes.has(username)) Object.assign(row, { email: `${username}@example.org`, password: hashes.get(username) });
    users.set(username, data.users.put(row));
    privateChat(service, row.id, row.id);
  }
  // The bot isn't made here and has to exist already. Without it, the talk `bot` has no member to
  // find and `seed` throws.
  const cricket = data.userByName('cricket_bot');
  if (cricket) users.set('cricket', cricket);

  const uploads = new Map<string, string>();
  /** Puts a file of the seed among the uploaded ones. */
  const upload = (file: string, mime: string, name = file): string => {
    // The shown name is part of the key: the same file under another name becomes an upload of its
    // own, while a repeated use shares one.
    const key = `${file} ${name}`;
    const known = uploads.get(key);
    if (known) return known;
    const id = uploadName(name);
    const path = join(source, 'files', file);
    copyFileSync(path, join(uploadFolder(service), id));
    // The size is read from the file itself. No user has the id 0, so these uploads belong to none
    // of the people.
    data.uploads.put({ id, name, size: statSync(path).size, mime, user_id: 0 });
    uploads.set(key, `/uploads/${id}`);
    return `/uploads/${id}`;
  };
  const picture = (name: string) => {
    const [w, h] = SIZES[name] ?? [1080, 1080];
    return { url: upload(`${name}.jpg`, 'image/jpeg'), w, h };
  };

  /** What a line can carry, by the name of its note. */
  const media: Record<string, (value: string) => [MessageType, MessageMedia]> = {
    photo: (name) => ['image', picture(name)],
    album: (names) => ['album', { items: names.split(' ').map((name) => ({ type: 'image', ...picture(name) })) }],
    gif: (name) => ['gif', { url: upload(`${name}.gif`, 'image/gif'), w: 320, h: 320 }],
    video: (name) => ['video', { url: upload(`${name}.webm`, 'video/webm'), w: 640, h: 360, duration: 6 }],
    note: (name) => ['videonote', { url: upload(`${name}.webm`, 'video/webm'), duration: 4 }],
    voice: (name) => {
      const { duration, waveform } = WAVES[name];
      // The digits 0 to 9 become levels from 0 to 1: `9` gives 1 and `3` a third. A name that
      // isn't in `WAVES` throws one line earlier.
      return ['voice', { url: upload(`${name}.webm`, 'audio/webm'), duration, waveform: [...waveform].map((level) => Number(level) / 9) }];
    },
    sticker: (emoji) => ['sticker', { builtin: 'noto', emoji }],
    audio: (value) => {
      // The value has the form `file title | performer`. `a.mp3 Rain | Duo` is uploaded as `Duo -
      // Rain.mp3`. If there are several ` | `, the last one divides.
      const [, file, title, performer] = /^(\S+) (.*) \| (.*)/.exec(value) as RegExpExecArray;
      return ['audio', { url: upload(file, 'audio/mpeg', `${performer} - ${title}.mp3`), duration: 28, title, performer }];
    },
    file: (value) => {
      // The first word is the file on disk, and the rest, with its spaces, is the name that people
      // see.
      const [file, ...name] = value.split(' ');
      return ['file', { url: upload(file, extname(file) === '.pdf' ? 'application/pdf' : 'text/plain', name.join(' ')) }];
    },
    // Only the row is made, with an invented size and a finding. No file is copied, so there is
    // nothing to download behind it.
    virus: (name) => {
      const id = uploadName(name);
      data.uploads.put({ id, name, size: 214_016, mime: 'application/octet-stream', user_id: 0, virus: 'Trojan.Generic' });
      return ['file', { url: `/uploads/${id}` }];
    },
    place: (value) => {
      // Two numbers, then a title that may have spaces.
      const [lat, lng, ...title] = value.split(' ');
      return ['location', { lat: Number(lat), lng: Number(lng), title: title.join(' ') }];
    },
    contact: (name) => ['contact', { user_id: user(name).id }],
  };

  // Finds what a line sends. A line without a speaker is a system message. Otherwise the first
  // note that names a call or a kind of media decides, notes such as `react` or `reply` are
  // skipped, and a line with none of them is text.
  const mediaOf = (line: Line): { type: MessageType; media?: MessageMedia } => {
    if (!line.who) return { type: 'system' };
    for (const { name, value } of line.notes) {
      if (name === 'call') {
        // `done video 125` becomes a finished video call of 125 seconds. A value without a number,
        // such as `missed`, is taken as the status itself and has no duration. All parts of the
        // pattern are optional, so it matches in any case.
        const [, video, held] = /^(video )?(\d+)?/.exec(value.replace('done ', '')) as RegExpExecArray;
        return { type: 'call', media: { status: held ? 'done' : value, video: !!video, duration: Number(held) || undefined } };
      }
      if (!media[name]) continue;
      const [type, sent] = media[name](value);
      // Seeded media goes through the same function as a check of its type, so a wrong script
      // shows up at the first start.
      return { type, media: checkMedia(service, type, sent) };
    }
    return { type: 'text' };
  };

  const chats = new Map<string, number>();
  const lines: { line: Line; chat: ChatRow }[] = [];
  for (const { file, type, who, chat: fields, avatar } of TALKS) {
    // The first name becomes the owner of a group or channel; the others become plain members,
    // unless `places` says otherwise later.
    const [first, ...others] = who.split(' ').map((name) => user(name).id);
    let chat: ChatRow;
    // With only one name, both sides are the same person.
    if (type === 'private') chat = privateChat(service, first, others[0] ?? first);
    else {
      const id = store.next('chats');
      const url = avatar && picture(avatar.replace('.jpg', '')).url;
      // An empty title stands in if `fields` has none. The color runs from 0 to 7 with the id.
      chat = data.chats.put({ title: '', ...fields, id, type, color: id % 8, avatar: url });
      for (const user_id of [first, ...others]) {
        data.members.put({ id: pair(id, user_id), chat_id: id, user_id, role: user_id === first ? 'owner' : 'member', read: 0 });
      }
    }
    chats.set(file, chat.id);
    const script = readFileSync(join(source, 'chats', `${file}.txt`), 'utf8');
    // Lines are only collected here, together with their chat. No message may be put before the
    // scripts of all chats are read.
    lines.push(...readDialogue(script, now).map((line) => ({ line, chat })));
  }

  // Ids follow the clock over all chats: the list of chats is ordered by them.
  const named = new Map<string, MessageRow>();
  // Lines of the same moment keep their order, as the sort is stable. A reply can only find a
  // message that is earlier in this order.
  for (const { line, chat } of lines.sort((a, b) => a.line.at - b.line.at)) {
    // Undefined means that the note is missing. `edited` and `pin` are compared with undefined
    // below, since they may stand without a value.
    const note = (name: string) => line.notes.find((one) => one.name === name)?.value;
    const [label, quote] = note('reply')?.split(' | ') ?? [];
    // The chat's id is part of the key, so two scripts can use the same label without mixing up
    // their messages.
    const answered = named.get(`${chat.id} ${label}`);
    // A note holds the emoji first and then the names of those who chose it.
    const reactions = line.notes.filter(({ name }) => name === 'react').map(({ value }) => value.split(' '));
    // Views grow with age towards 95% of the audience. With an audience of 412, a message from
    // just now has 185 views and one from a day ago 288. Chats without an audience get none.
    const message = data.messages.put({
      ...mediaOf(line),
      id: store.next('messages'),
      chat_id: chat.id,
      sender_id: line.who ? user(line.who).id : undefined,
      text: line.text,
      created_at: line.at,
      views: chat.audience && Math.round(chat.audience * (0.95 - 0.5 / (1 + (now - line.at) / 86_400_000))),
      edited_at: note('edited') === undefined ? undefined : line.at + 60_000,
      forward_from: note('forward') ? { name: note('forward') as string } : undefined,
      reply: answered && { id: answered.id, sender_name: '', quote },
      reactions: reactions.map(([emoji, ...names]) => ({ emoji, users: names.map((name) => user(name).id) })),
    });
    // The label is registered after the message is put, because a reply needs the id of the stored
    // row.
    const name = note('as');
    if (name) named.set(`${chat.id} ${name}`, message);
    // The chat is read again, as an earlier pin may have changed its row. With several pins, the
    // latest message stays pinned.
    if (note('pin') !== undefined) data.chats.change(data.chats.get(chat.id) as ChatRow, { pinned_id: message.id });
  }

  // A second pass over the talks, since what is read or unread can only be counted once all
  // messages are there.
  for (const { file, who, unread = {}, places = {} } of TALKS) {
    const id = chats.get(file) as number;
    const list = data.messagesOf(id);
    for (const name of who.split(' ')) {
      const member = data.member(id, user(name).id) as MemberRow;
      // With 10 messages and 3 unread, this takes the last three. With none unread, the slice
      // starts at the end and is empty.
      const fresh = list.slice(list.length - (unread[name] ?? 0));
      const mentions = fresh.filter((message) => message.text?.includes(`@${name}`)).map((message) => message.id);
      // `read` is the id of the last message before the unread ones: in the example `at(-4)`, the
      // seventh of ten. If there is no such message, it is 0. Only unread messages count as
      // mentions.
      data.members.change(member, { away: false, read: list.at(-1 - fresh.length)?.id ?? 0, mentions, ...places[name] });
    }
  }
  for (const [name, folders] of Object.entries(FOLDERS)) {
    data.users.change(user(name), { folders: folders((file) => chats.get(file) as number) });
  }
  // Both lists have the same form and differ only in whether the request was accepted.
  for (const [names, accepted] of [
    [FRIENDS, true],
    [ASKED, false],
  ] as const) {
    for (const two of names.split(', ')) {
      const [from, to] = two.split(' ').map((name) => user(name).id);
      data.friends.put({ id: pair(from, to), from, to, accepted });
    }
  }

  // The passwords are printed once the store has settled, so nobody is told one before its account
  // is stored. Only hashes are kept, which makes this the one time they can be read.
  await store.settled();
  for (const [name, password] of passwords) log(`Sign in as ${name} with the password ${password}`);
}
