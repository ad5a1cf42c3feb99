import { debounce } from '#core/async';
import { againButton } from './again';
import { announce } from './announce';
import { $, fill, Html, html, none } from './html';
import { icon } from './icons';
import { LongList, type LongListOptions } from './longlist';
import { remote } from './remote';
import { skeletonList } from './states';

export interface Page<T, C> {
  items: readonly T[];
  /** The `after` of the next request; missing on the last page. */
  next?: C | null | '';
}

/** A page of rows with falling ids. A service without paging answers every request with the same rows, so the list ends there. */
export function pageBefore<T extends { id: number | null }>(items: readonly T[], size: number, before?: number): Page<T, number> {
  const last = items.at(-1)?.id ?? 0;
  return { items, next: items.length === size && last < (before ?? Number.POSITIVE_INFINITY) ? last : undefined };
}

interface Request<C> {
  /** The trimmed text of the search field. */
  query: string;
  /** `next` of the page before. */
  after?: C;
  signal?: AbortSignal;
}

interface Options<T, C> extends Omit<LongListOptions<T>, 'key' | 'onEnd'> {
  /** Loads all rows, or a page of them. */
  load(request: Request<C>): Promise<readonly T[] | Page<T, C>>;
  /** By default, the item's `id`. */
  key?(item: T): string | number;
  empty: Html | ((query: string) => Html);
  /** Adds a search field with this label. */
  search?: string;
  /** Markup between the search field and the rows, drawn with every answer. */
  head?(items: readonly T[], query: string): Html | null;
  /** A list on a card, rows from edge to edge as in a sheet, posts, or a grid of cards. */
  look?: 'list' | 'actions' | 'posts' | 'cards';
  waits?: Html;
}

export interface RemoteList<T> {
  readonly items: readonly T[];
  readonly input: HTMLInputElement | null;
  /** Loads the first page again. The old rows stay until the answer, unless `anew`. */
  reload(anew?: boolean): Promise<void>;
  /** Call this when a question outside the search field has changed: the old rows no longer fit. */
  forget(): void;
  /** Replaces the items without asking the service. */
  show(items: readonly T[]): void;
  /** Redraws the rows with these keys. */
  refresh(...keys: (string | number)[]): void;
}

export const searchField = (label: string): Html =>
  html`<label class="search">${icon('search', 20)}<input type="search" placeholder="${label}" aria-label="${label}" autocomplete="off"></label>`;

const idOf = (item: unknown): string | number => (item as { id: number }).id;

/**
 * A list that loads from the service: placeholders while it loads, errors with "Повторить", an empty state, a search field, paging, and
 * only the rows near the window are drawn.
 */
export function remoteList<T, C = never>(box: HTMLElement, options: Options<T, C>): RemoteList<T> {
  const { key = idOf, signal, search, head, look = 'list', empty } = options;
  fill(box, html`${search && searchField(search)}<div class="remote-list"></div>`);
  const input = $<HTMLInputElement>('.search input', box);
  const body = $('.remote-list', box)!;
  let items: readonly T[] = [];
  let next: C | undefined;
  /** A further page is being loaded, or has failed. */
  let paging = false;
  /** The content of `body` while there are rows. */
  let frame: { above: HTMLElement; rows: LongList<T>; end: HTMLElement } | null = null;

  const query = () => input?.value.trim() ?? '';
  const ask = async (after?: C): Promise<Page<T, C>> => {
    const answer = await options.load({ query: query(), after, signal });
    return 'items' in answer ? answer : { items: answer };
  };
  const build = () => {
    fill(body, html`<div></div><div class="${look}"></div><div class="remote-end"></div>`);
    const [above, list, end] = [...body.children] as HTMLElement[];
    return { above, end, rows: new LongList(list, { ...options, key, grid: look === 'cards', onEnd: () => void more() }) };
  };
  const draw = () => {
    const above = head?.(items, query()) ?? none;
    if (items.length) {
      if (!frame?.end.isConnected) frame = build();
      fill(frame.above, above);
      frame.rows.show(items);
    } else {
      frame = null;
      fill(body, html`${above}${empty instanceof Html ? empty : empty(query())}`);
    }
  };
  const more = async () => {
    if (!next || paging || !frame) return;
    paging = true;
    const { end } = frame;
    const before = items;
    fill(end, html`<span class="spin"></span>`);
    try {
      const page = await ask(next);
      paging = false;
      fill(end, none);
      // The list was replaced meanwhile.
      if (items !== before || signal?.aborted) return;
      const known = new Set(items.map(key));
      items = [...items, ...page.items.filter((item) => !known.has(key(item)))];
      next = page.next || undefined;
      draw();
    } catch (error) {
      if (!signal?.aborted) fill(end, againButton(error, 'more'));
    }
  };

  const part = remote(body, {
    load: () => ask(),
    draw(page) {
      items = page.items;
      next = page.next || undefined;
      paging = false;
      if (frame) fill(frame.end, none);
      draw();
      if (query())
        announce(items.length ? `Найдено: ${items.length}${next ? ' и больше' : ''}` : ($('.empty h2', body) ?? body).textContent);
    },
    waits: options.waits ?? html`<div class="${look}">${skeletonList()}</div>`,
    signal,
  });
  body.addEventListener('click', (event) => {
    if (!(event.target as Element).closest('.remote-end [data-act="more"]')) return;
    paging = false;
    void more();
  });
  const soon = debounce(250, () => void part.reload());
  if (input) {
    input.oninput = () => {
      // The answer to the earlier query may still come.
      part.forget();
      soon();
    };
  }
  signal?.addEventListener('abort', soon.cancel);

  return {
    get items() {
      return items;
    },
    input,
    reload: part.reload,
    forget: part.forget,
    show(shown) {
      items = shown;
      draw();
    },
    refresh: (...keys) => frame?.rows.refresh(...keys),
  };
}
