/** What a storage may hold, as JSON. */
const MOST = 1024 * 1024;
/** So many characters a second go to the service. Who writes more sees it kept later. */
const A_SECOND = 200_000;
/** What each change costs the service beside its length, in characters. */
const EACH = 50;
/** So many changes go at once. */
const PORTION = 1000;

const sizeOf = (key: string, value?: string | null): number => (value ? key.length + value.length : 0);

/** Hands on what a script changes in its storage: at the end of each turn, as long as that isn't too much. */
export class Keeper {
  private kept: Map<string, string>;
  private size: number;
  private changes = new Map<string, string | null>();
  private next = 0;
  private timer?: NodeJS.Timeout;

  constructor(
    storage: Record<string, string>,
    private send: (changes: Record<string, string | null>) => void,
  ) {
    this.kept = new Map(Object.entries(storage));
    this.size = Object.entries(storage).reduce((sum, [key, value]) => sum + sizeOf(key, value), 0);
  }

  set(key: string, value: string | null): void {
    const more = sizeOf(key, value) - sizeOf(key, this.kept.get(key));
    if (more > 0 && this.size + more > MOST) throw new Error('В хранилище бота кончилось место');
    this.size += more;
    if (value === null) this.kept.delete(key);
    else this.kept.set(key, value);
    this.changes.set(key, value);
  }

  handOn(): void {
    if (!this.changes.size || this.timer) return;
    const now = performance.now();
    if (now >= this.next) {
      const portion = [...this.changes].slice(0, PORTION);
      for (const [key] of portion) this.changes.delete(key);
      const cost = portion.reduce((sum, [key, value]) => sum + key.length + (value?.length ?? 0) + EACH, 0);
      this.next = now + (cost / A_SECOND) * 1000;
      this.send(Object.fromEntries(portion));
    }
    if (!this.changes.size) return;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.handOn();
    }, this.next - now);
  }
}
