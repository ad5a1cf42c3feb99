/** What a storage may hold, as JSON. */
const MOST = 1024 * 1024;
/** So many characters a second go to the service. Who writes more sees it kept later. */
const A_SECOND = 200_000;

const sizeOf = (key: string, value?: string | null): number => (value ? key.length + value.length : 0);

/** Hands on what a script changes in its storage: at the end of each turn, as long as that isn't too much. */
export class Keeper {
  private size: number;
  private changes: Record<string, string | null> = {};
  private changed = 0;
  private next = 0;
  private timer?: NodeJS.Timeout;

  constructor(
    private storage: Record<string, string>,
    private send: (changes: Record<string, string | null>) => void,
  ) {
    this.size = Object.entries(storage).reduce((sum, [key, value]) => sum + sizeOf(key, value), 0);
  }

  set(key: string, value: string | null): void {
    const more = sizeOf(key, value) - sizeOf(key, this.storage[key]);
    if (more > 0 && this.size + more > MOST) throw new Error('В хранилище бота кончилось место');
    this.size += more;
    if (value === null) delete this.storage[key];
    else this.storage[key] = value;
    this.changes[key] = value;
    this.changed += key.length + (value?.length ?? 0);
  }

  handOn(): void {
    const now = performance.now();
    if (!this.changed || this.timer) return;
    if (now < this.next) {
      this.timer = setTimeout(() => {
        this.timer = undefined;
        this.handOn();
      }, this.next - now);
      return;
    }
    this.next = now + (this.changed / A_SECOND) * 1000;
    this.send(this.changes);
    this.changes = {};
    this.changed = 0;
  }
}
