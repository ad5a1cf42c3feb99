import { debounce } from '#core/async';
import { againButton } from './again';
import { $, fill, Html, html, none } from './html';
import { icon } from './icons';
import { LongList, type LongListOptions } from './longlist';
import { remote } from './remote';
import { say } from './say';
import { skeletonList } from './states';

export interface Page<T, C> {
  items: readonly T[];
  /** What to ask the next page with; nothing after the last one. */
  next?: C | null | '';
}

/** A page of so many rows at most, each older than the one above it. A service that knows no pages gives the same again. */
export function pageBefore<T extends { id: number | null }>(items: readonly T[], size: number, before?: number): Page<T, number> {
  const last = items.at(-1)?.id ?? 0;
  return { items, next: items.length === size && last < (before ?? Number.POSITIVE_INFINITY) ? last : undefined };
}

interface Request<C> {
  /** The trimmed words of the search field. */
  query: string;
  /** For a further page: what the one before it gave as `next`. */
  after?: C;
  signal?: AbortSignal;
}

interface Options<T, C> extends Omit<LongListOptions<T>, 'key' | 'onEnd'> {
  /** Asks the service: for everything there is, or for a page. */
  load(request: Request<C>): Promise<readonly T[] | Page<T, C>>;
  /** Its `id` when not given. */
  key?(item: T): string | number;
  empty: Html | ((query: string) => Html);
  /** Puts a search field with this label above the list. */
  search?: string;
  /** What stands between the field and the rows, drawn with every answer. */
  head?(items: readonly T[], query: string): Html | null;
  /** How the rows stand: on a card, from edge to edge in a sheet, or each on a card of its own, also side by side. */
  look?: 'list' | 'actions' | 'posts' | 'cards';
  waits?: Html;
}

export interface RemoteList<T> {
  readonly items: readonly T[];
  /** The search field, where there is one. */
  readonly input: HTMLInputElement | null;
  /** Asks again from the first page. What is shown stays until the answer, unless `anew`. */
  reload(anew?: boolean): Promise<void>;
  /** The question is another one now, where somebody else holds it: what is shown doesn't fit it. */
  forget(): void;
  /** Shows other items in place of these, after a change whose outcome is known. */
  show(items: readonly T[]): void;
  /** Draws the rows of these items again. */
  refresh(...keys: (string | number)[]): void;
}

export const searchField = (label: string): Html =>
  html`<label class="search">${icon('search', 20)}<input type="search" placeholder="${label}" aria-label="${label}" autocomplete="off"></label>`;

const idOf = (item: unknown): string | number => (item as { id: number }).id;

/**
 * A list whose rows come from the service: grey rows while it waits, the fault with "Повторить", an empty state, a search,
 * further pages as the user nears the end, and only the rows near the eye.
 */
export function remoteList<T, C = never>(box: HTMLElement, options: Options<T, C>): RemoteList<T> {
  const { key = idOf, signal, search, head, look = 'list', empty } = options;
  fill(box, html`${search && searchField(search)}<div class="remote-list"></div>`);
  const input = $<HTMLInputElement>('.search input', box);
  const body = $('.remote-list', box)!;
  let items: readonly T[] = [];
  let next: C | undefined;
  /** A further page is on its way, or has failed to come. */
  let paging = false;
  /** What stands in the body as long as there are rows. */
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
      // Another answer has taken the place of this list.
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
      if (query()) say(items.length ? `Найдено: ${items.length}${next ? ' и больше' : ''}` : ($('.empty h2', body) ?? body).textContent);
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
      // An answer to the earlier words may still come, and doesn't fit these.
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
