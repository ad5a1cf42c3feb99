import type { FileHandle } from 'node:fs/promises';
import { labelOf } from '#common/messages/kinds';
import type { MediaOf, MessageType } from '#common/types';
import { refuse } from '../base/refusal';

/** A message as a reader of some format finds it. */
export interface Told {
  at: number;
  type: MessageType;
  /** Missing on service lines, which nobody has written. */
  author?: { key: string; name: string };
  text?: string;
  media?: object;
  /** Where its file lies in the export; empty when the export was made without it. */
  file?: string;
  edited?: boolean;
  /** Whose words were passed on. */
  forward?: string;
  reactions?: { emoji: string; by: string[] }[];
  /** Its own number in the export, and that of the message it answers. */
  id?: number;
  reply?: number;
}

/** A message as it waits for its import, one on each line of a file. */
export interface DraftLine extends Omit<Told, 'author' | 'id'> {
  /** The key of its author. */
  by?: string;
  /** Which line it answers. */
  reply?: number;
  /** The pictures and videos of an album, in place of a file. */
  items?: Pick<Told, 'type' | 'file' | 'media'>[];
}

export interface Author {
  key: string;
  name: string;
  count: number;
}

/** A line whose file isn't there says so in its place. */
export function leaveOut(line: DraftLine): void {
  const label = labelOf({ type: line.type, media: line.media as MediaOf[MessageType] });
  line.text = [`${label} — нет в экспорте`, line.text].filter(Boolean).join('\n');
  line.type = 'text';
  line.file = line.media = undefined;
}

const LARGEST_ALBUM = 10;

/** Exports tear albums apart: their pictures follow each other in the same second, and one of them has the caption. */
function joinAlbum(album: DraftLine | undefined, { by, at, text, type, file, media, reactions, reply }: DraftLine): boolean {
  const isPicture = (one: MessageType) => one === 'image' || one === 'video';
  if (!album || album.by !== by || album.at !== at || !isPicture(type) || (text && album.text) || (reply ?? album.reply) !== album.reply)
    return false;
  if (isPicture(album.type)) {
    const { type, file, media } = album;
    Object.assign(album, { type: 'album', items: [{ type, file, media }], file: undefined, media: undefined });
  }
  if (!album.items || album.items.length === LARGEST_ALBUM) return false;
  album.items.push({ type, file, media });
  album.text ||= text;
  album.reactions ??= reactions;
  return true;
}

const EARLIEST = Date.UTC(2000, 0);
const LONGEST_TEXT = 65_536;
const MOST_AUTHORS = 20_000;
/** So much is written at once. */
const PIECE = 256 * 1024;

/** Writes down what a reader finds, and counts it. */
export class Draft {
  readonly authors = new Map<string, Author>();
  count = 0;
  media = 0;
  missing = 0;
  first = 0;
  last = 0;
  /** The numbers of the messages in the export, which only grow. */
  private ids: number[] = [];
  /** The line of each of them. */
  private lines: number[] = [];
  /** The last line, which may still grow into an album. */
  private open?: DraftLine;
  private waiting: string[] = [];
  private length = 0;

  constructor(
    private handle: FileHandle,
    private holds: (path: string) => boolean,
  ) {}

  async add({ author, id = 0, reply, ...told }: Told): Promise<void> {
    told.file = told.file?.normalize();
    const line: DraftLine = { ...told, by: author?.key, reply: reply === undefined ? undefined : this.lineOf(reply) };
    line.at = Math.min(Math.max(told.at || this.last, EARLIEST), Date.now());
    line.text = told.text?.slice(0, LONGEST_TEXT).trim();
    if (told.file !== undefined) {
      if (this.holds(told.file)) this.media++;
      else {
        this.missing++;
        leaveOut(line);
      }
    }
    if (author) this.countAuthor(author);
    const joined = id > 0 && joinAlbum(this.open, line);
    this.ids.push(id);
    this.lines.push((this.lines.at(-1) ?? -1) + (joined ? 0 : 1));
    this.count++;
    this.first = Math.min(this.first || line.at, line.at);
    this.last = Math.max(this.last, line.at);
    if (joined) return;
    this.write();
    this.open = line;
    if (this.length > PIECE) await this.flush();
  }

  /** Writes down what is left. */
  async finish(): Promise<void> {
    this.write();
    await this.flush();
  }

  private write(): void {
    if (!this.open) return;
    const written = `${JSON.stringify(this.open)}\n`;
    this.open = undefined;
    this.waiting.push(written);
    this.length += written.length;
  }

  private async flush(): Promise<void> {
    await this.handle.appendFile(this.waiting.join(''));
    this.waiting = [];
    this.length = 0;
  }

  private countAuthor({ key, name }: { key: string; name: string }): void {
    const known = this.authors.get(key);
    if (known) known.count++;
    else if (this.authors.size < MOST_AUTHORS) this.authors.set(key, { key, name: name.slice(0, 100), count: 1 });
    else refuse(400, 'В этой истории слишком много авторов');
  }

  private lineOf(id: number): number | undefined {
    let [low, high] = [0, this.ids.length - 1];
    while (low <= high) {
      const middle = (low + high) >> 1;
      if (this.ids[middle] === id) return this.lines[middle];
      if (this.ids[middle] < id) low = middle + 1;
      else high = middle - 1;
    }
    return undefined;
  }
}
