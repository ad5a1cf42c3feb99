import { LONGEST_NOTED } from './said';
import type { Kept } from './talk';

/** What a storage may hold, as JSON. */
const MOST = 1024 * 1024;
/** So many characters a second go to the service. Who writes more sees it kept later. */
const A_SECOND = 200_000;
/** What each change costs the service beside its length, in characters. */
const EACH = 50;
/** So many changes go at once, and so many notes of who has made one of them. */
const PORTION = 1000;

type Notes = Kept['done'];

const sizeOf = (key: string, value?: string | null): number => (value ? key.length + value.length : 0);

/**
 * Hands on what a script changes in its storage: at the end of each turn, as long as that isn't too much. An update counts as heard
 * together with the last of it, so that a process that is killed leaves either both or neither.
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

  /** Keeps a value, which the script has from an update, or from anything else where there is no number of one. */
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

  /** An update has written a file, which lies on the disk already. */
  wrote(file: string, update: number): void {
    if (update && file.length <= LONGEST_NOTED && this.files.length < PORTION) this.files.push({ update, of: 'file', name: file });
  }

  /** The script is through with an update. */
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
    // Files lie on the disk already: the service has to know at once.
    if (this.files.length && performance.now() < this.next) this.send({ changes: {}, done: this.files.splice(0), heard: [] });
    if (!this.waits || this.timer) return;
    if (performance.now() >= this.next) this.portion();
    if (!this.waits) return;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.handOn();
    }, this.next - performance.now());
  }

  /** Hands on everything, since the process ends. */
  end(): void {
    clearTimeout(this.timer);
    while (this.waits) this.portion();
  }
}
