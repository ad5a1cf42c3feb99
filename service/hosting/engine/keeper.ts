import { LONGEST_NOTED } from './said';
import type { Kept } from './talk';

/** The most characters in a bot's storage, as JSON. */
const MOST = 1024 * 1024;
/** Characters that go to the service in a second. Further changes are stored a little later. */
const A_SECOND = 200_000;
/** What each change costs besides its length, in characters. */
const EACH = 50;
/** The most changes in one message, and the most notes about updates. */
const PORTION = 1000;

type Notes = Kept['done'];

const sizeOf = (key: string, value?: string | null): number => (value ? key.length + value.length : 0);

/**
 * Sends the changes of a bot's storage to the service at the end of each turn, as far as the limits allow. An update counts as done
 * together with the last of its changes: a killed process leaves either both or neither.
 */
export class Keeper {
  private kept: Map<string, string>;
  private size: number;
  private changes = new Map<string, { value: string | null; notes: Notes }>();
  private files: Notes = [];
  private heard: number[] = [];
  private next = 0;
  private timer?: NodeJS.Timeout;

  constructor(
    storage: Record<string, string>,
    private send: (kept: Kept) => void,
  ) {
    this.kept = new Map(Object.entries(storage));
    this.size = Object.entries(storage).reduce((sum, [key, value]) => sum + sizeOf(key, value), 0);
  }

  /** Stores a value. `update` is the id of the update that the script is handling, if any. */
  set(key: string, value: string | null, update = 0): void {
    const before = this.kept.get(key) ?? null;
    const more = sizeOf(key, value) - sizeOf(key, before);
    if (more > 0 && this.size + more > MOST) throw new Error('В хранилище бота кончилось место');
    this.size += more;
    if (value === null) this.kept.delete(key);
    else this.kept.set(key, value);
    const notes: Notes = this.changes.get(key)?.notes ?? [];
    this.changes.set(key, { value, notes });
    if (!update || key.length > LONGEST_NOTED || notes.length >= PORTION) return;
    const was = before && before.length > LONGEST_NOTED ? undefined : { value: before };
    notes.push({ update, of: 'key', name: key, was });
  }

  /** Notes that an update has written a file. */
  wrote(file: string, update: number): void {
    if (update && file.length <= LONGEST_NOTED && this.files.length < PORTION) this.files.push({ update, of: 'file', name: file });
  }

  /** The script has finished an update. */
  through(update: number): void {
    this.heard.push(update);
  }

  private get waits(): boolean {
    return !!(this.changes.size || this.files.length || this.heard.length);
  }

  private portion(): void {
    const part = [...this.changes].slice(0, PORTION);
    for (const [key] of part) this.changes.delete(key);
    const heard = this.changes.size ? [] : this.heard.splice(0);
    const over = new Set(heard);
    const done = [...this.files.splice(0), ...part.flatMap(([, { notes }]) => notes)].filter(({ update }) => !over.has(update));
    const changes = Object.fromEntries(part.map(([key, { value }]) => [key, value]));
    const size = part.reduce((sum, [key, { value }]) => sum + key.length + (value?.length ?? 0) + EACH, 0);
    this.next = performance.now() + ((size + done.length * EACH) / A_SECOND) * 1000;
    this.send({ changes, done, heard });
  }

  handOn(): void {
    // A file is on the disk at once, so the service must know about it soon.
    if (this.files.length && performance.now() < this.next) this.send({ changes: {}, done: this.files.splice(0), heard: [] });
    if (!this.waits || this.timer) return;
    if (performance.now() >= this.next) this.portion();
    if (!this.waits) return;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.handOn();
    }, this.next - performance.now());
  }

  /** Sends everything, since the process ends. */
  end(): void {
    clearTimeout(this.timer);
    while (this.waits) this.portion();
  }
}
