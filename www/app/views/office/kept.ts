import { requestKey } from '#core/api';
import { debounce, ignore } from '#core/async';
import { takeForTab } from '#core/device/onetab';
import { begunNames, heldBegun, holdBegun } from '#core/messages/heldfiles';
import type { Left, Place } from './types';

/** The opened file is stored apart from the changes, which are written again and again. */
const FILE = 'document ';
const CHANGES = 'changed document ';

interface Begun {
  name: string;
  place: Place;
  file: Blob;
}

interface Changes {
  name: string;
  draft: unknown;
  at: number;
}

export interface KeptDocument extends Begun {
  changes: Changes;
}

/** The keys of the stored documents. */
export const keptKeys = (): string[] => begunNames(FILE).map((name) => name.slice(FILE.length));

export async function readKept(key: string): Promise<KeptDocument | null> {
  const [[begun], [changes]] = await Promise.all([heldBegun<Begun>(FILE + key), heldBegun<Changes>(CHANGES + key)]);
  return begun && changes ? { ...begun, changes } : null;
}

/** Only one tab may open a stored document. Resolves with false when another one has it. */
export const takeDocument = (key: string, signal: AbortSignal): Promise<boolean> => takeForTab(FILE + key, signal);

const PAUSE_MS = 1000;
/** Writing may take at most this share of the time, so large documents are written less often. */
const SHARE = 0.05;

/** Stores a document with unsaved changes on the device. Phones may end the page while the user looks at another application. */
export class Keeper {
  private readonly key: string;
  private isBegun: boolean;
  private turn: Promise<unknown> = Promise.resolve();
  private earliest = 0;
  private readonly soon = debounce(PAUSE_MS, () => {
    const { aborted } = this.signal;
    if (aborted || document.hidden || Date.now() >= this.earliest) this.write();
    else this.soon();
  });

  constructor(
    private readonly begun: Begun,
    private readonly now: () => Omit<Changes, 'at'> | Promise<Omit<Changes, 'at'>>,
    private readonly signal: AbortSignal,
    left?: Left,
  ) {
    this.key = left?.key ?? requestKey();
    this.isBegun = !!left;
    if (!left) void takeDocument(this.key, signal);
    document.addEventListener('visibilitychange', () => document.hidden && this.soon.now(), { signal });
    // The document may be closed together with its chat, without a question.
    signal.addEventListener('abort', () => this.soon.now());
  }

  /** Call this after every change. */
  note(): void {
    this.soon();
  }

  /** The document was saved, or its changes were discarded. */
  drop(): void {
    this.soon.cancel();
    this.inTurn(async () => {
      this.isBegun = false;
      for (const name of [CHANGES, FILE]) await holdBegun(name + this.key, [], 0);
    });
  }

  private write(): void {
    this.inTurn(async () => {
      const started = performance.now();
      const changes = { ...(await this.now()), at: Date.now() };
      if (!this.isBegun) await holdBegun(FILE + this.key, [this.begun], this.begun.file.size);
      this.isBegun = true;
      await holdBegun(CHANGES + this.key, [changes], this.begun.file.size);
      this.earliest = Date.now() + (performance.now() - started) / SHARE;
    });
  }

  private inTurn(work: () => Promise<void>): void {
    this.turn = this.turn.then(work).catch(ignore);
  }
}
