import { ceToken } from '#common/messages/emojitoken';
import type { CustomEmoji, EmojiPack } from '#common/types';
import { afterFrame, latest } from '#core/async';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { onActs } from '#kit/actions';
import { oneStop } from '#kit/arrows';
import { $, $$, each, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { smoothly } from '#kit/motion';
import { haptic } from '#kit/touch';
import { knownEmoji, myEmoji, serverEmoji } from '#media/customemoji';
import { EMOJI, type EmojiCategory } from '#media/emoji';
import { stickerEl } from '#media/sticker';
import { openPackMarket } from '#screens';
import './emojitable.css';

const FIRST = ['❤️', '😂', '👍', '🔥', '😍', '🥳', '😎', '🙏'];
const RECENT = 24;

const recentEmoji = (): string[] => ls.get<string[] | null>('recent_emoji') ?? FIRST;

function remember(emoji: string): void {
  ls.set('recent_emoji', [emoji, ...recentEmoji().filter((other) => other !== emoji)].slice(0, RECENT));
}

interface Options {
  /** Gets the emoji, or the text that stands for a custom one. */
  pick(text: string): void;
  /** Also offers custom emoji, first those of this chat. */
  custom?: { chat?: number };
  signal: AbortSignal;
}

const heading = (name: string): Html => html`<h4 aria-level="2">${name}</h4>`;

const section = ({ n, list }: EmojiCategory): Html =>
  html`<section>${heading(n)}<div class="emoji-grid" data-count="${list.length}"></div></section>`;

const signs = ({ list }: EmojiCategory): Html => html`${list.map((emoji) => html`<button data-act="pick">${emoji}</button>`)}`;

/** Fills a box with all emoji by category. */
export function emojiTable(box: HTMLElement, { pick, custom, signal }: Options): void {
  const [recent, ...others] = EMOJI;
  const categories = [{ ...recent, list: recentEmoji() }, ...others];
  const body = h(html`<div class="emoji-body">${categories.map(section)}</div>`);
  const bar = h(html`
    <div class="emoji-cats"><button class="icon-btn" data-act="top" aria-label="Эмодзи серверов и свои" hidden>${icon('smile', 22)}</button>${categories.map(
      ({ i, n }, at) => html`<button class="icon-btn" data-act="go" data-at="${at}" aria-label="${n}">${i}</button>`,
    )}</div>`);
  box.replaceChildren(body, bar);

  const sections = $$('section', body);
  const fillAll = async () => {
    for (const [at, category] of categories.entries()) {
      // Drawing a thousand at once would delay the panel on a weak phone.
      if (at > 1) await afterFrame();
      if (signal.aborted) return;
      fill($('.emoji-grid', sections[at])!, signs(category));
    }
  };
  void fillAll();
  const mark = () => {
    // The last category may be too short to reach the top.
    const end = body.scrollTop > 0 && body.scrollTop + body.clientHeight >= body.scrollHeight - 8;
    const at = end ? sections.length - 1 : sections.findLastIndex((section) => section.offsetTop <= body.scrollTop + 8);
    // The first button is for the user's own packs.
    const [own, ...others] = $$('button', bar);
    own.classList.toggle('active', !own.hidden && at < 0);
    for (const [i, button] of others.entries()) button.classList.toggle('active', i === (own.hidden ? Math.max(0, at) : at));
  };
  const layOut = () => {
    if (!body.clientWidth) return;
    // Categories that aren't drawn yet already have their full height, so that scrolling to a category ends at the right place.
    const columns = Math.floor(body.clientWidth / 44) || 1;
    for (const grid of $$('.emoji-grid', body)) {
      grid.style.gridTemplateColumns = `repeat(${columns}, 1fr)`;
      grid.style.minHeight = `${Math.ceil(Number(grid.dataset.count) / columns) * 44}px`;
    }
    mark();
  };
  layOut();
  /**
   * How far the table was scrolled to keep its rows in place when packs were inserted above. When it is opened again, it begins at the top.
   */
  let moved = 0;
  let hidden = false;
  const sizes = new ResizeObserver(() => {
    if (body.clientWidth) {
      if (hidden && body.scrollTop === moved) body.scrollTop = 0;
      hidden = false;
      return void requestAnimationFrame(layOut);
    }
    hidden = true;
    // Recent emoji are updated only while the panel is hidden, so that they don't move under a finger.
    const list = recentEmoji();
    const grid = $('.emoji-grid', sections[0])!;
    grid.dataset.count = String(list.length);
    fill(grid, signs({ ...recent, list }));
  });
  sizes.observe(body);
  signal.addEventListener('abort', () => sizes.disconnect());
  oneStop(body, { rows: () => $$('button', body), grid: true, signal });
  body.addEventListener('scroll', mark, { passive: true, signal });

  /** The emoji of the user's packs, by id. */
  let offered = new Map<string, CustomEmoji>();
  onActs(
    box,
    {
      go: ({ dataset }) => body.scrollTo({ top: sections[Number(dataset.at)].offsetTop, behavior: smoothly() }),
      top: () => body.scrollTo({ top: 0, behavior: smoothly() }),
      pick(button) {
        const emoji = button.textContent;
        remember(emoji);
        pick(emoji);
      },
      custom({ dataset }) {
        const { id, emoji } = offered.get(dataset.id!)!;
        haptic(6);
        pick(ceToken(id, emoji || undefined));
      },
      market: () => openPackMarket('emoji'),
    },
    { signal },
  );

  if (!custom) return;
  const own = h(html`<div class="emoji-own"></div>`);
  body.prepend(own);
  /** The first visible part that will still be there after a redraw. Undefined while the table is hidden. */
  const firstInSight = () => {
    const { top } = body.getBoundingClientRect();
    const stays = ({ dataset: { id } }: HTMLElement) => !id || offered.has(id);
    return $$('[data-id], section', body).find((part) => stays(part) && part.getBoundingClientRect().bottom > top);
  };
  let drawn = '';
  const drawOwn = ([servers, mine]: EmojiPack[][]) => {
    const here = (pack: EmojiPack) => pack.server_id === custom.chat;
    const there = servers.filter((pack) => !here(pack)).map((pack) => ({ ...pack, title: `🎮 ${pack.title}` }));
    const packs = [...servers.filter(here), ...there, ...mine].filter(({ items }) => items.length);
    offered = new Map(packs.flatMap(({ items }) => items.map((emoji) => [String(emoji.id), emoji])));
    const content = html`${each(packs, packSection)}${market(packs.length > 0)}`;
    if (content.toString() === drawn) return;
    $('[data-act="top"]', bar)!.hidden = !packs.length;
    const held = drawn && firstInSight();
    const before = held ? held.getBoundingClientRect().top : 0;
    drawn = content.toString();
    fill(own, content);
    layOut();
    if (!held) return;
    const now = held.isConnected ? held : $(`[data-id="${held.dataset.id}"]`, own)!;
    const atTop = !body.scrollTop;
    body.scrollTop += now.getBoundingClientRect().top - before;
    if (atTop) moved = body.scrollTop;
  };
  const begin = latest();
  const renewOwn = async () => {
    const current = begin();
    const lists = await Promise.all([serverEmoji(), myEmoji()]);
    if (!signal.aborted && current()) drawOwn(lists);
  };
  bus.on('stickers:changed', () => void renewOwn(), { signal });
  drawOwn(knownEmoji());
  void renewOwn();
}

const item = (emoji: CustomEmoji): Html =>
  html`<button data-act="custom" data-id="${emoji.id}" aria-label="${emoji.name || emoji.emoji || 'Эмодзи'}">${stickerEl(emoji, { size: 30, play: false })}</button>`;

const packSection = ({ title, items }: EmojiPack): Html =>
  html`${heading(title)}<div class="emoji-grid" data-count="${items.length}">${each(items, item)}</div>`;

const market = (some: boolean): Html =>
  html`<button class="btn small" data-act="market">${icon('smile', 20)}${
    some ? 'Ещё эмодзи и свои наборы' : 'Свои эмодзи: магазин и создание'
  }</button>`;
