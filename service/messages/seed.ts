/*
 * Fills a new data folder with chats, messages and folders from written dialogues. Chats are made
 * first, then the lines of all scripts are merged by time and posted, and only then are read
 * marks, mentions and folders set, since these depend on message and chat ids. Notes in a script
 * line choose the media of a message, and other areas can add both chats and notes of their own.
 */
import { extname } from 'node:path';
import type { ChatType, Folder, MediaOf, MessageType, SendBody } from '#common/types';
import type { Seed } from '../base/seed';
import { lastMessage, privateChat } from '../chats/members';
import type { ChatRow, MemberRow, TopicRow } from '../chats/tables';
import { readDialogue, type ScriptLine } from './dialogue';
import { kindOf } from './kinds';
import type { MessageRow } from './tables';

/** A chat of the first data. */
interface Talk {
  /** The messages are in `seed/talks/<file>.txt` of any area. */
  file: string;
  type: ChatType;
  /** The members by name. The first is the owner. */
  who: string;
  /**
   * Spread before `type` and `avatar` when the chat is made, so those two can't be set here.
   * Private chats ignore this field.
   */
  chat?: Partial<ChatRow>;
  avatar?: string;
  /** How many messages a member hasn't read, by name. */
  unread?: Record<string, number>;
  /**
   * Applied last, after the read mark is worked out, so a value given here wins over the computed
   * one.
   */
  places?: Record<string, Partial<MemberRow>>;
}

/** Turns a note of a dialogue, `.photo lake`, into a type, its media and further fields of the message. */
type Note = (seed: Seed, value: string) => [MessageType, SendBody['media'], Partial<MessageRow>?];

declare module '../base/service' {
  interface Area {
    /** Chats that this area adds to a new data folder. */
    talks?: Talk[];
    /** Notes that this area adds to written dialogues, by name. */
    notes?: Record<string, Note>;
  }
}

/**
 * Loaded eagerly as plain text, so the scripts are strings by the time seeding starts. The first
 * `*` in the pattern takes in the talks of every neighbouring area.
 */
const SCRIPTS = import.meta.glob<string>('../*/seed/talks/*.txt', { query: '?raw', import: 'default', eager: true });

export const talks: Talk[] = [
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
 * Functions rather than plain lists, because a chat's id is known only once the chat has been
 * added.
 */
const FOLDERS: Record<string, (chat: (file: string) => number) => Folder[]> = {
  anya: (chat) => [
    { id: 'work', name: 'Работа', emoji: '💼', chats: [chat('sonya')], types: [] },
    { id: 'fresh', name: 'Новое', emoji: '🔥', chats: [], types: ['unread'] },
  ],
  ilya: () => [{ id: 'channels', name: 'Каналы', emoji: '⭐', chats: [], types: ['channel'] }],
};

/** Waveforms of the two recordings, as the client would have measured them. */
const WAVES: Record<string, { duration: number; waveform: string }> = {
  birds: { duration: 9, waveform: '039558008888703854660007968405997800579790455666' },
  hum: { duration: 7, waveform: '055439866543654466655545439865543544366555544200' },
};

const SIZES: Record<string, [w: number, h: number]> = {
  lake: [1280, 960],
  night: [1280, 720],
  city: [900, 1200],
};

const own = (file: string): string => `messages/seed/${file}`;

/** One of the photos among the first data. */
export const picture = (seed: Seed, name: string) => {
  // A photo without an entry in `SIZES` is taken to be 1080 by 1080, so one with other dimensions
  // needs an entry there.
  const [w, h] = SIZES[name] ?? [1080, 1080];
  return { url: seed.upload(own(`${name}.jpg`), 'image/jpeg'), w, h };
};

/**
 * Each key is the name of a note in a script, and the rest of the note arrives as one string that
 * the function splits itself.
 */
export const notes: Record<string, Note> = {
  photo: (seed, name) => ['image', picture(seed, name)],
  spoiler: (seed, name) => ['image', { ...picture(seed, name), spoiler: true }],
  album: (seed, names) => ['album', { items: names.split(' ').map((name) => ({ type: 'image', ...picture(seed, name) })) }],
  gif: (seed, name) => ['gif', { url: seed.upload(own(`${name}.gif`), 'image/gif'), w: 320, h: 320 }],
  video: (seed, name) => ['video', { url: seed.upload(own(`${name}.webm`), 'video/webm'), w: 640, h: 360, duration: 6 }],
  note: (seed, name) => ['videonote', { url: seed.upload(own(`${name}.webm`), 'video/webm'), duration: 4 }],
  voice: (seed, name) => {
    // Only names listed in `WAVES` work. Another name fails here, before anything is uploaded.
    const { duration, waveform } = WAVES[name];
    const url = seed.upload(own(`${name}.webm`), 'audio/webm');
    // Each digit is one level, scaled from 0–9 to 0–1: "0" gives 0, "3" gives 0.33 and "9" gives
    // 1.
    return ['voice', { url, duration, waveform: [...waveform].map((level) => Number(level) / 9) }];
  },
  sticker: (_, emoji) => ['sticker', { builtin: 'noto', emoji }],
  audio: (seed, value) => {
    // Expects `file title | performer`. From `a.mp3 Long Song | Choir` come `a.mp3`, `Long Song`
    // and `Choir`. A value without the bar doesn't match, and the destructuring then throws.
    const [, file, title, performer] = /^(\S+) (.*) \| (.*)/.exec(value) as RegExpExecArray;
    return ['audio', { url: seed.upload(own(file), 'audio/mpeg', `${performer} - ${title}.mp3`), duration: 28, title, performer }];
  },
  file: (seed, value) => {
    // The first word is the stored file and the rest, joined again, is the name shown, so that
    // name may contain spaces.
    const [file, ...name] = value.split(' ');
    return ['file', { url: seed.upload(own(file), extname(file) === '.pdf' ? 'application/pdf' : 'text/plain', name.join(' ')) }];
  },
  virus: ({ service }, name) => {
    // Only a record is added, with no file behind it, because the message needs just the address
    // and the verdict.
    const upload = { id: name, name, size: 214_016, mime: 'application/octet-stream', user_id: 0, virus: 'Trojan.Generic' };
    return ['file', { url: `/uploads/${service.db.add('uploads', upload).id}` }];
  },
  contact: (seed, name) => ['contact', { user_id: seed.user(name).id }],
};

/**
 * Finds the type and media of a line. The first note that stands for content decides, and later
 * ones of that sort are ignored. A line without a speaker is a system message, and one without
 * such a note is plain text.
 */
function carried(seed: Seed, line: ScriptLine): Partial<MessageRow> & Pick<MessageRow, 'type'> {
  const { service } = seed;
  if (!line.who) return { type: 'system' };
  for (const { name, value } of line.notes) {
    if (name === 'call') {
      // `done video 65` loses `done ` and gives a finished video call of 65 seconds. `missed` has
      // no number, so the word itself becomes the status and the duration stays undefined.
      const [, video, held] = /^(video )?(\d+)?/.exec(value.replace('done ', '')) as RegExpExecArray;
      return { type: 'call', media: { status: held ? 'done' : value, video: !!video, duration: Number(held) || undefined } };
    }
    // If several areas define the same note, the first area in the list wins.
    const note = service.areas.find((area) => area.notes?.[name])?.notes?.[name];
    // Notes such as `reply` or `react` may have no entry in any area. They are skipped here and
    // read by `postLine`.
    if (!note) continue;
    const [type, sent, more] = note(seed, value);
    // Media of a kind with its own `check` pass through it, as a shallow copy, and what it returns
    // is stored.
    const keep = kindOf(service, type)?.check;
    return { type, media: keep ? keep(service, { ...sent }) : (sent as MediaOf[MessageType]), ...more };
  }
  return { type: 'text' };
}

function makeChat(seed: Seed, { type, who, chat: fields, avatar }: Talk): ChatRow {
  const { service } = seed;
  const { db } = service;
  const [first, ...others] = who.split(' ').map((name) => seed.user(name).id);
  // With a single name both sides are the same user, which is how a chat with oneself is made.
  if (type === 'private') return privateChat(service, first, others[0] ?? first);
  // `picture` adds the ending itself, so `.jpg` is cut off first.
  const chat = db.add('chats', { title: '', ...fields, type, avatar: avatar && picture(seed, avatar.replace('.jpg', '')).url });
  for (const user_id of [first, ...others])
    db.add('members', { chat_id: chat.id, user_id, role: user_id === first ? 'owner' : 'member', read: 0 });
  // The colour comes from the id, which exists only after the row is added. Chat 11 gets colour 3.
  return db.change('chats', chat, { color: chat.id % 8 });
}

/** The topic with this title, made on first use. */
function topicOf({ service: { db } }: Seed, { id: chat_id }: ChatRow, title?: string): number | undefined {
  if (!title) return undefined;
  const known = db.one<TopicRow>`SELECT * FROM topics WHERE chat_id = ${chat_id} AND title = ${title}`;
  // Positions start at 2: the first topic of a chat gets 2 and the next one 3. The count is used
  // only when the topic is new.
  const position = db.number`SELECT count(*) FROM topics WHERE chat_id = ${chat_id}` + 2;
  return (known ?? db.add('topics', { chat_id, title, position, color: position % 8 })).id;
}

/** Posts a line of a dialogue. `labels` are messages that later lines reply to. */
function postLine(seed: Seed, chat: ChatRow, line: ScriptLine, labels: Map<string, MessageRow>): void {
  const { db, events } = seed.service;
  const note = (name: string) => line.notes.find((one) => one.name === name)?.value;
  // `plan | at noon` answers the message labelled `plan` and quotes `at noon`. Without the bar
  // there is no quote.
  const [label, quote] = note('reply')?.split(' | ') ?? [];
  // The chat's id is part of the key, so two scripts may use the same label. A label that hasn't
  // been posted yet finds nothing, and the message then isn't a reply.
  const answered = labels.get(`${chat.id} ${label}`);
  // The first word is the emoji and the others are the people who chose it, as in `👍 anya ilya`.
  const reactions = line.notes.filter(({ name }) => name === 'react').map(({ value }) => value.split(' '));
  // Views grow with age from 45% towards 95% of the audience. With an audience of 412, a message
  // posted right now gets 185 and one from a day ago 288. Chats without an audience store no
  // views.
  const message = db.add('messages', {
    ...carried(seed, line),
    chat_id: chat.id,
    topic_id: topicOf(seed, chat, note('topic')),
    sender_id: line.who ? seed.user(line.who).id : undefined,
    text: line.text,
    effect: note('effect'),
    created_at: line.at,
    views: chat.audience && Math.round(chat.audience * (0.95 - 0.5 / (1 + (seed.now - line.at) / 86_400_000))),
    edited_at: note('edited') === undefined ? undefined : line.at + 60_000,
    forward_from: note('forward') ? { name: note('forward') as string } : undefined,
    reply: answered && { id: answered.id, sender_name: '', quote },
    reactions: reactions.map(([emoji, ...names]) => ({ emoji, users: names.map((name) => seed.user(name).id) })),
  });
  // Told only once the row exists, so listeners get a message that already has its id.
  events.tell('worded', message);
  const name = note('as');
  if (name) labels.set(`${chat.id} ${name}`, message);
  // A later pin in the same chat replaces an earlier one.
  if (note('pin') !== undefined) db.change('chats', chat, { pinned_id: message.id });
}

export function seedTalks(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  const all = service.areas.flatMap((area) => area.talks ?? []);
  // Keyed by file name, so names must be unique across all areas. Of two talks with the same name,
  // only the later one would receive the messages.
  const chats = new Map(all.map((talk) => [talk.file, makeChat(seed, talk)]));

  const lines = Object.entries(SCRIPTS).flatMap(([path, script]) => {
    const chat = chats.get(/([^/]+)\.txt$/.exec(path)?.[1] ?? '');
    // A script whose talk is missing stops the seeding, rather than being left out silently.
    if (!chat) throw new Error(`${path} belongs to no chat`);
    return readDialogue(script, now).map((line) => ({ line, chat }));
  });
  // Messages of all chats are added by time, since the chat list is sorted by message id.
  const labels = new Map<string, MessageRow>();
  // Sorting by time also puts a labelled message before its replies, as long as its time is
  // earlier.
  for (const { line, chat } of lines.sort((a, b) => a.line.at - b.line.at)) postLine(seed, chat, line, labels);

  for (const { file, who, unread = {}, places = {} } of all) {
    const chat_id = (chats.get(file) as ChatRow).id;
    for (const name of who.split(' ')) {
      const member = db.get('members', chat_id, seed.user(name).id) as MemberRow;
      const { user_id } = member;
      // A member without an entry in `unread` gets a limit of 0 and so an empty list.
      const fresh = db.all<MessageRow>`SELECT * FROM messages WHERE chat_id = ${chat_id} ORDER BY id DESC LIMIT ${unread[name] ?? 0}`;
      // The mark sits just below the oldest unread message. If the newest three have ids 40, 43
      // and 47, `read` becomes 39. With nothing unread it is the chat's last message.
      const read = fresh.length ? (fresh.at(-1) as MessageRow).id - 1 : lastMessage(service, chat_id);
      db.change('members', member, { away: false, read, ...places[name] });
      // Only unread messages count, since a mention in a read one needs no attention. The name is
      // matched as plain text after the `@`.
      for (const { id, text } of fresh) if (text?.includes(`@${name}`)) db.add('mentions', { user_id, chat_id, message_id: id });
    }
  }
  // Runs last, when each chat that a folder may name has its id.
  for (const [name, folders] of Object.entries(FOLDERS))
    db.change('users', seed.user(name), { folders: folders((file) => (chats.get(file) as ChatRow).id) });
}
