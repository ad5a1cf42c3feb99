/*
 * Turns the media part that a client sends with a new message into the record the service keeps.
 * The message type picks a rule from a table, and the rule builds a fresh object field by field,
 * so whatever it doesn't name is dropped. Rules with a file look it up among the uploads first and
 * take its details from there. Nothing is stored here: the caller gets a record, undefined for
 * plain text, or a refusal.
 */
import type { AlbumItem, MessageMedia, MessageType } from '../www/app/core/types';
import * as check from './check';
import type { UploadRow } from './data';
import { refuse } from './http';
import type { Service } from './service';

/** Types of file that can do harm once opened. */
const RISKY = /\.(?:apk|bat|cmd|com|exe|hta|jar|js|jse|lnk|msi|pif|ps1|reg|scr|sh|vbe|vbs|wsf)$/i;

/**
 * These fields are only claims by the client. The type isn't checked at run time, so each rule
 * must test a value before keeping it.
 */
type Sent = Partial<MessageMedia & AlbumItem>;

/** A file that was uploaded here. Addresses elsewhere would tell a stranger who opened the message, and when. */
export function uploaded({ data }: Service, url: unknown): { url: string; file: UploadRow } {
  // The prefix has 9 characters, so "/uploads/ab12" looks up "ab12". A value that isn't a string
  // counts as not found.
  const file = typeof url === 'string' && url.startsWith('/uploads/') ? data.uploads.get(url.slice(9)) : undefined;
  return { url: url as string, file: file ?? refuse(400, 'Файл не найден. Загрузите его ещё раз') };
}

/**
 * Drops a bad value instead of refusing the message. Both ends are allowed, and NaN fails the
 * comparisons: with a limit of 1, 0.5 stays and 2 becomes undefined.
 */
const number = (value: unknown, max: number): number | undefined =>
  typeof value === 'number' && value >= 0 && value <= max ? value : undefined;
const size = ({ w, h, duration, spoiler }: Sent) => ({
  w: number(w, 100_000),
  h: number(h, 100_000),
  duration: number(duration, 1e6),
  spoiler: spoiler === true || undefined,
});

function file(service: Service, sent: Sent): MessageMedia {
  const { url, file } = uploaded(service, sent.url);
  return { url, name: file.name, size: file.size, mime: file.mime };
}

/**
 * Unlike `number`, this refuses, as a place without valid coordinates is useless. Both signs are
 * allowed, and NaN is refused too.
 */
function coordinate(value: unknown, max: number): number {
  return typeof value === 'number' && Math.abs(value) <= max ? value : refuse(400, 'Не удалось определить место');
}

type Rule = (service: Service, sent: Sent) => MessageMedia | undefined;

const picture: Rule = (service, sent) => ({ ...file(service, sent), ...size(sent), once: sent.once === true || undefined });

/** What may be sent, and what of its record the service keeps: what it knows better itself doesn't come from outside. */
const RULES: Partial<Record<MessageType, Rule>> = {
  text: () => undefined,
  image: picture,
  gif: picture,
  video: picture,
  videonote: picture,
  // The waveform is cut to 200 levels before they are checked. A bad level becomes 0 rather than
  // vanishing, so the others keep their positions: [0.5, 2, "x"] gives [0.5, 0, 0].
  voice: (service, sent) => ({
    ...file(service, sent),
    duration: number(sent.duration, 1e6),
    waveform: Array.isArray(sent.waveform) ? sent.waveform.slice(0, 200).map((level) => number(level, 1) ?? 0) : undefined,
  }),
  audio: (service, sent) => ({
    ...file(service, sent),
    duration: number(sent.duration, 1e6),
    title: check.text(sent.title, 'Название', 200) || undefined,
    performer: check.text(sent.performer, 'Исполнитель', 200) || undefined,
  }),
  file: (service, sent) => {
    const found = file(service, sent);
    // Looked up again because `file` doesn't pass `virus` on. It goes before the test of the name,
    // so such a file gets neither `warn` nor `scan`. That test uses the uploaded name and its
    // ending: "setup.EXE" gets the warning, "setup.exe.txt" doesn't.
    const { virus } = uploaded(service, sent.url).file;
    if (virus) return { ...found, virus };
    return RISKY.test(found.name ?? '')
      ? { ...found, warn: 'Это программа. Она может навредить вашему устройству' }
      : { ...found, scan: 'clean' };
  },
  album: (service, { items, spoiler }) => {
    if (!Array.isArray(items) || items.length < 2 || items.length > 10) refuse(400, 'В альбоме от 2 до 10 снимков');
    // One item without an upload refuses the whole album. Any type other than "video" is kept as
    // an image.
    const cells = (items as Sent[]).map((item) => ({
      type: item.type === 'video' ? ('video' as const) : ('image' as const),
      url: uploaded(service, item.url).url,
      ...size(item),
    }));
    return { items: cells, spoiler: spoiler === true || undefined };
  },
  sticker: (service, sent) => {
    // A built-in sticker has no upload, so it must return before `file` would refuse it.
    if (sent.builtin) {
      const builtin = check.oneOf(sent.builtin, ['emoji', 'noto'], 'Стикер');
      return { builtin, emoji: check.text(sent.emoji, 'Стикер', 40, 1) };
    }
    return {
      ...file(service, sent),
      ...size(sent),
      kind: check.text(sent.kind, 'Стикер', 20),
      emoji: check.text(sent.emoji, 'Стикер', 40),
    };
  },
  location: (_, sent) => ({
    lat: coordinate(sent.lat, 90),
    lng: coordinate(sent.lng, 180),
    title: check.text(sent.title, 'Место', 200) || undefined,
  }),
  contact: ({ data }, sent) => {
    // For a user of the service, the name comes from the user's own row and the sent name and
    // phone are ignored. Otherwise the sender's words are all there is.
    const user = data.users.get(sent.user_id);
    if (user) return { user_id: user.id, name: user.name, username: user.username, avatar: user.avatar ?? undefined, color: user.color };
    return { name: check.text(sent.name, 'Имя', 100, 1), phone: check.text(sent.phone, 'Телефон', 30, 1) };
  },
};

/** The media record of a new message, or a refusal. */
export function checkMedia(service: Service, type: unknown, sent: unknown): MessageMedia | undefined {
  // `hasOwn` keeps inherited names such as "constructor" from being taken for a rule.
  const rule = Object.hasOwn(RULES, String(type)) && RULES[type as MessageType];
  if (!rule) refuse(400, 'Такие сообщения здесь пока нельзя отправить');
  return rule(service, (sent ?? {}) as Sent);
}
