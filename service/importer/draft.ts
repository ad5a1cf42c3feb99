import type { FileHandle } from 'node:fs/promises';
import { labelOf } from '#common/messages/kinds';
import type { MediaOf, MessageType } from '#common/types';
import { refuse } from '../base/refusal';

/** A message as the readers of the export formats return it. */
export interface ExportedMessage {
  at: number;
  type: MessageType;
  /** Missing in service messages. */
  author?: { key: string; name: string };
  text?: string;
  media?: object;
  /** The path of its file in the export. Empty if the export was made without files. */
  file?: string;
  edited?: boolean;
  /** The original author of a forwarded message. */
  forward?: string;
  reactions?: { emoji: string; by: string[] }[];
  /** Its id in the export, and the id of the message that it replies to. */
  id?: number;
  reply?: number;
}

/** A message that waits for its import. They are stored in a file, one in each line. */
export interface DraftLine extends Omit<ExportedMessage, 'author' | 'id'> {
  /** The author's key. */
  by?: string;
  /** The line of the message that it replies to. */
  reply?: number;
  /** The pictures and videos of an album. */
  items?: Pick<ExportedMessage, 'type' | 'file' | 'media'>[];
}

export interface Author {
  key: string;
  name: string;
  count: number;
}

/** Turns a message without its file into a text that says so. */
export function leaveOut(line: DraftLine): void {
  const label = labelOf({ type: line.type, media: line.media as MediaOf[MessageType] });
  line.text = [`${label} — нет в экспорте`, line.text].filter(Boolean).join('\n');
  line.type = 'text';
  line.file = line.media = undefined;
}

const LARGEST_ALBUM = 10;

/** Exports split albums into single messages of the same second. This joins them again. */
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
/** Bytes that are written at once. */
const PIECE = 256 * 1024;

/** Writes the messages of an export to a file, and counts them. */
export class Draft {
  readonly authors = new Map<string, Author>();
  count = 0;
  media = 0;
  missing = 0;
  first = 0;
  last = 0;
  /** The ids of the messages in the export, in rising order. */
  private ids: number[] = [];
  /** The line of each of these messages. */
  private lines: number[] = [];
  /** The last message, which may still become an album. */
  private open?: DraftLine;
  private waiting: string[] = [];
  private length = 0;

  constructor(
    private handle: FileHandle,
    private holds: (path: string) => boolean,
  ) {}

  async add({ author, id = 0, reply, ...message }: ExportedMessage): Promise<void> {
    message.file = message.file?.normalize();
    const line: DraftLine = { ...message, by: author?.key, reply: reply === undefined ? undefined : this.lineOf(reply) };
    line.at = Math.min(Math.max(message.at || this.last, EARLIEST), Date.now());
    line.text = message.text?.slice(0, LONGEST_TEXT).trim();
    if (message.file !== undefined) {
      if (this.holds(message.file)) this.media++;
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

  /** Writes what is left. */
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
