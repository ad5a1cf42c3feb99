import type { MessageType } from '#common/types';
import type { Clock } from './clock';
import type { ExportedMessage } from './draft';
import { linesOf } from './lines';

/** Reads the text export of phones: each message begins a line, with a date in the phone's format. */

const LONGEST_TEXT = 65_536;

/** "01.02.2024, 10:15 - Аня: Привет", "[2/1/24, 10:15:07 AM] Anna: Hi". */
const BEGIN =
  /^[\u200E\u200F]?\[?(\d{1,4})[./-](\d{1,2})[./-](\d{1,4}),?\s+(\d{1,2})[:.](\d{2})(?:[:.](\d{2}))?(?:\s?([ap])\.?\s?m\.?)?(?:\]\s|\s[-–]\s)(.*)$/is;

/** Whether the day comes before the month. A day after the 12th proves it, otherwise the separator decides. */
async function dayFirst(source: AsyncIterable<Buffer>): Promise<boolean> {
  let first: string | undefined;
  for await (const lines of linesOf(source)) {
    for (const line of lines) {
      const [, a, b] = BEGIN.exec(line) ?? [];
      if (!a || a.length > 2) continue;
      if (Number(a) > 12) return true;
      if (Number(b) > 12) return false;
      first ??= line;
    }
  }
  return !first || !/^\W*\d+\/[^-\]]*[ap]\.?\s?m/i.test(first);
}

function timeOf([, a, b, c, hour, minute, second = '0', half]: string[], isDayFirst: boolean): number {
  const [year, month, day] = a.length > 2 ? [a, b, c] : isDayFirst ? [c, b, a] : [c, a, b];
  const hours = half ? (Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hour);
  const full = Number(year) < 100 ? 2000 + Number(year) : Number(year);
  return Date.UTC(full, Number(month) - 1, Number(day), hours, Number(minute), Number(second));
}

const KINDS: [RegExp, MessageType][] = [
  [/GIF.*\.mp4$/i, 'gif'],
  [/\.(?:jpe?g|png|gif|heic)$/i, 'image'],
  [/\.webp$/i, 'sticker'],
  [/\.(?:mp4|mov|3gp)$/i, 'video'],
  [/\.(?:opus|ogg)$|PTT-/i, 'voice'],
  [/\.(?:mp3|m4a|aac|wav)$/i, 'audio'],
];

/** Names of attached files in several languages, and the notes for files that were left out. */
const ATTACHED =
  /^(?:(\S[^\n<>]*\.\w{1,5}) \((?:file attached|файл (?:добавлен|прикрепл[её]н))\)|<(?:attached|прикрепл[её]н[^:\n]*): ([^<>\n]+\.\w{1,5})>)$/i;
const OMITTED =
  /^(?:<(?:media omitted|без медиафайлов|медиафайл(?:ы)? (?:пропущен|отсутству)\S*)>|(?:image|video|audio|sticker|gif|document) omitted|(?:изображение|видео|аудиофайл|стикер|gif|документ) (?:отсутствует|пропущен\S*))$/i;
const PLACE = /^(?:location|местоположение|геопозиция|[^\n]*): https:\/\/maps\.google\.com\/\?q=(-?\d{1,2}\.\d+),(-?\d{1,3}\.\d+)$/i;
/** Notes of the application that appear as messages of a person. */
const NOTICE =
  /сквозным шифрованием|end-to-end encrypt|^(?:this message was deleted|you deleted this message|(?:данное|это) сообщение удалено|вы удалили (?:данное|это) сообщение)\.?$/i;
const EDITED = / ?<(?:this message was edited|сообщение изменено)>$/i;

const MARKS: [RegExp, string][] = [
  [/(?<![\p{L}\p{N}*])\*(?=\S)([^*\n]+)(?<=\S)\*(?![\p{L}\p{N}*])/gu, '**$1**'],
  [/(?<![\p{L}\p{N}_])_(?=\S)([^_\n]+)(?<=\S)_(?![\p{L}\p{N}_])/gu, '__$1__'],
  [/(?<![\p{L}\p{N}~])~(?=\S)([^~\n]+)(?<=\S)~(?![\p{L}\p{N}~])/gu, '~~$1~~'],
];

function messageOf(at: number, name: string, words: string): ExportedMessage | undefined {
  const plain = words.replace(/[\u200E\u200F]/g, '').trimEnd();
  const text = plain.replace(EDITED, '');
  const author = { key: name, name };
  const common = { at, author, edited: text !== plain || undefined };
  if (!text || NOTICE.test(text)) return undefined;
  const [line, ...caption] = text.split('\n');
  const file = ATTACHED.exec(line)?.slice(1).find(Boolean);
  const [, lat, lng] = PLACE.exec(text) ?? [];
  if (lat) return { ...common, type: 'location', media: { lat: Number(lat), lng: Number(lng) } };
  if (!file && !OMITTED.test(line)) return { ...common, type: 'text', text: marked(text) };
  const type = KINDS.find(([pattern]) => pattern.test(file ?? ''))?.[1] ?? 'file';
  return { ...common, type, file: file ?? '', media: { name: file }, text: marked(caption.join('\n')) };
}

const marked = (text: string): string => MARKS.reduce((all, [pattern, to]) => all.replace(pattern, to), text);

/** Returns the messages in order. Reads the text twice, since the date format only shows in all dates. */
export async function* readWhatsApp(source: () => AsyncIterable<Buffer>, clock: Clock): AsyncGenerator<ExportedMessage> {
  const isDayFirst = await dayFirst(source());
  let open: { at: number; name: string; words: string } | undefined;
  const finish = () => open && messageOf(open.at, open.name, open.words);
  for await (const lines of linesOf(source())) {
    for (const line of lines) {
      const begin = BEGIN.exec(line.replace(/\r$/, ''));
      if (!begin) {
        if (open && open.words.length < LONGEST_TEXT) open.words += `\n${line.replace(/\r$/, '')}`;
        continue;
      }
      const done = finish();
      if (done) yield done;
      const [, name, words] = /^([^:«“]{1,100}): ?(.*)$/s.exec(begin[8]) ?? [];
      // A line without a name is a service message. A group's title may contain a colon, too.
      open = name
        ? { at: clock(timeOf(begin, isDayFirst)), name: name.replace(/[\u200E\u200F~\u202A-\u202F]/g, '').trim(), words }
        : undefined;
    }
  }
  const last = finish();
  if (last) yield last;
}
