import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { onBackGesture } from '#kit/backgesture';
import { $ } from '#kit/html';
import { longPress } from '#kit/longpress';
import { handleBack } from '#kit/pages';
import { searchHashtags } from '#screens';
import { Finding } from './finding';
import { openMenu } from './list';

/** The search field of the tab. Its results replace the chats while it has a text. */
class Search {
  private readonly input: HTMLInputElement;
  private readonly all: HTMLElement;
  private readonly results: HTMLElement;
  /** Ends when the results close. */
  private showing: AbortController | null = null;
  /** Ends when the query changes. */
  private words = new AbortController();
  private finding: Finding | null = null;
  private soon = debounce(220, () => this.find());

  constructor(private readonly tab: HTMLElement) {
    this.input = $<HTMLInputElement>('.search input', tab)!;
    this.all = $('.chats-all', tab)!;
    this.results = $('.chats-found', tab)!;
    this.input.oninput = () => this.typed();
    this.input.onkeydown = (event) => this.onKey(event);
    tab.__onBack = () => this.leave();
    bus.on('chats', (id) => this.follow(id));
    bus.on('typing', (id) => this.follow(id));
    this.results.addEventListener('click', ({ target }) => {
      if ((target as Element).closest('[data-act="again"]')) this.find();
    });
    const menu = (_event: Event, row: HTMLElement) => {
      const chat = state.chats.get(Number(row.dataset.id));
      if (chat) void openMenu(chat);
    };
    longPress(this.results, menu, { match: '.chat-item' });
    // The field is on screen before this module has loaded, and may have a text already.
    if (this.input.value) this.typed();
  }

  private show(found: boolean): void {
    this.all.hidden = found;
    this.results.hidden = !found;
    if (found === !!this.showing) return;
    this.tab.scrollTop = 0;
    this.showing?.abort();
    this.showing = found ? new AbortController() : null;
    if (this.showing) onBackGesture(handleBack, this.showing.signal);
    else {
      this.words.abort();
      this.results.replaceChildren();
    }
  }

  private find(): void {
    const query = this.input.value.trim();
    if (!query) return;
    this.show(true);
    this.words.abort();
    this.words = new AbortController();
    const { signal } = this.words;
    const tag = /^#([\p{L}\d_]{0,64})$/u.exec(query)?.[1];
    this.finding = tag === undefined ? new Finding(this.results, query, signal) : null;
    if (tag !== undefined) void searchHashtags(this.results, tag, signal);
  }

  private typed(): void {
    if (this.finding) this.finding.isOld = true;
    if (this.input.value.trim()) return this.soon();
    this.soon.cancel();
    this.show(false);
  }

  private leave(): boolean {
    if (!this.input.value) return false;
    this.input.value = '';
    this.typed();
    return true;
  }

  private onKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (event.key === 'Escape' && this.leave()) event.preventDefault();
    if (event.key !== 'Enter') return;
    // On phones, Enter closes the keyboard, which covers the results.
    if (matchMedia('(pointer: coarse)').matches) return this.input.blur();
    // With a keyboard, Enter opens the first result.
    this.soon.now();
    $('button[data-id]', this.results)?.click();
  }

  /** Removes found chats that the user has left, when they come back to the results. */
  private follow(id: number | undefined): void {
    const list = this.showing && this.finding?.ownChats;
    if (!list) return;
    const still = list.items.filter((chat) => state.chats.has(chat.id));
    if (still.length) list.show(still, id === undefined ? undefined : new Set([id]));
    else list.root.closest('section')?.remove();
  }
}

export const bindSearch = (tab: HTMLElement): unknown => new Search(tab);
