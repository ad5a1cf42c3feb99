import { PER_PAGE } from '#common/limits';
import type { StaffCounts } from '#common/records/admin';
import { api, isUnanswered } from '#core/api';
import { bus } from '#core/bus';
import { busy } from '#kit/actions';
import { type Choice, choices } from '#kit/choices';
import { $, fill, type Html, html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { type Page, remoteList } from '#kit/remotelist';
import { changed } from '#kit/resting';
import { emptyState, skeletonList } from '#kit/states';
import { toast } from '#kit/toast';
import type { Tab } from './tab';
import type { Tone } from './tables';

const idOf = (item: unknown): number => (item as { id: number }).id;

/**
 * Loads a list in pages. When it is loaded again, it comes with as many items as before, so that nothing moves under
 * the reader. The next page begins after the `place` of the last item, by default its `id`.
 */
export function pager<T>(ask: (path: string) => Promise<T[]>, place: (item: T) => number = idOf) {
  let before = '';
  let size = 0;
  return async (path: string, after?: number): Promise<Page<T, number>> => {
    const again = path === before && size > PER_PAGE.requests ? `&count=${size}` : '';
    const items = await ask(path + (after ? `&after=${after}` : again));
    size = after ? size + items.length : items.length;
    before = path;
    const last = items.length ? place(items.at(-1)!) : undefined;
    // A service without paging answers the same items again: then there is no next page.
    return { items, next: items.length >= PER_PAGE.requests && last !== after ? last : undefined };
  };
}

/** A label with a coloured background. */
export const toned = (tone: Tone | undefined, text: string | Html): Html => html`<span class="tag${tone && ` adm-${tone}`}">${text}</span>`;

interface Options<T> {
  /** The address of the list. With an id appended, it takes the decision about that item. */
  path: string;
  /** Reads the service's answer. */
  read(answer: unknown): T[] | undefined;
  /** The filters above the list. The first one is for open requests. */
  statuses: readonly Choice[];
  /** The buttons in a card have `data-act`. */
  card(item: T): Html;
  acts: Record<string, (item: T, element: HTMLElement) => unknown>;
  /** The placeholder for no open requests. Without a text, it fits the other filters as well. */
  empty: [icon: IconName, title: string, text?: string];
}

/** The decision that is sent, with the texts typed for it. */
interface Decision {
  comment?: string;
  reason?: string;
  [field: string]: unknown;
}

export interface Requests<T> {
  readonly status: string;
  /** Loads the list again. The old cards stay until the answer. */
  reload(): Promise<void>;
  /** Redraws the cards with these ids. */
  refresh(...ids: number[]): void;
  /** Sends a decision and removes the card. Further taps on the card are ignored meanwhile. `done` is the text of the toast. */
  decide<A>(item: T, button: HTMLElement | null, decision: Decision, done: string | ((answer: A) => string)): Promise<void>;
  /** The last failed decision about an item, so that its text needn't be typed again. */
  failed(item: T): Decision | undefined;
}

/** A list of users' requests by state, with a card for each to decide on. */
export function requests<T extends { id: number }>(box: HTMLElement, tab: Tab, options: Options<T>): Requests<T> {
  const { path, read, statuses, card, acts, empty } = options;
  const { signal } = tab;
  fill(
    box,
    html`
      <div class="chips" role="radiogroup" aria-label="Статус">${statuses.map(
        ({ value, label }, i) =>
          html`<button type="button" class="chip" role="radio" data-value="${value}" aria-checked="${i === 0}">${label}</button>`,
      )}</div>
      <div></div>`,
  );
  const first = statuses[0].value;
  /** The items on screen belong to another filter. */
  let foreign = false;
  const chips = choices($('.chips', box)!, () => {
    foreign = true;
    void list.reload(true);
  });
  const status = () => chips.value ?? first;

  const count = () => api.get<StaffCounts>('/api/admin/stats', { signal }).then(tab.setCounts, () => {});
  const page = pager<T>((path) => api.get(path, { as: read, signal }));
  const list = remoteList<T, number>(box.lastElementChild as HTMLElement, {
    async load({ after }) {
      const asked = status();
      const found = await page(`${path}?status=${asked}`, after);
      if (asked === first && !after) void count();
      if (asked === status()) foreign = false;
      return found;
    },
    row: card,
    acts,
    look: 'cards',
    waits: html`<div class="cards">${skeletonList(3)}</div>`,
    height: 300,
    empty: () => (status() === first || !empty[2] ? emptyState(...empty) : emptyState(empty[0], 'Пусто')),
    signal,
  });
  /** The ids of requests that were decided here. */
  const own = new Set<number>();
  tab.onNews(async () => {
    const [before, asked] = [list.items, status()];
    await list.reload();
    const there = new Set(list.items.map(idOf));
    // The cards have moved up where somebody else has decided: a tap on its way to one of them must not meet another.
    if (asked === status() && before.some(({ id }) => !there.has(id) && !own.has(id))) changed(box);
  });
  // Updates the waiting times, unless an error or the placeholder is shown.
  bus.on('minute', () => $('.adm-req', box) && list.show(list.items), { signal });

  const deciding = new Set<number>();
  const failed = new Map<number, Decision>();
  return {
    get status() {
      return status();
    },
    reload: () => list.reload(),
    refresh: list.refresh,
    failed: ({ id }) => failed.get(id),
    async decide<A>({ id }: T, button: HTMLElement | null, decision: Decision, done: string | ((answer: A) => string)) {
      if (deciding.has(id)) return;
      deciding.add(id);
      own.add(id);
      await busy(button, async () => {
        try {
          const answer = await api.post<A>(`${path}/${id}`, decision);
          toast(typeof done === 'string' ? done : done(answer));
          if (!foreign) list.show(list.items.filter((item) => item.id !== id));
          void list.reload();
        } catch (error) {
          failed.set(id, decision);
          // Another staff member may have decided the request.
          if (!isUnanswered(error)) void list.reload();
          throw error;
        }
      });
      deciding.delete(id);
    },
  };
}
