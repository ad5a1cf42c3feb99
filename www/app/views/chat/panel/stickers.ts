/*
 * Draws the sticker tab: a strip of packs above the stickers of the chosen one. `draw` fetches the
 * packs, settles which tab is open, and rebuilds both parts along with `shown`, the array that the
 * sticker buttons index. Presses are handled on the pane, so they keep working when its content is
 * replaced. Actions that alter packs go through `change`, which announces it on the bus, stores
 * the tab to open and redraws. The open tab is remembered in `st_pack`.
 */
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { Sticker, StickerMedia, StickerPack } from '#common/types';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { isMe } from '#core/state';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { animEmoji } from '#kit/emoji';
import { $, each, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { longPress } from '#kit/longpress';
import { rollSideways } from '#kit/strip';
import { toast } from '#kit/toast';
import { stickerEl } from '#media/sticker';
import { makePack, STICKER_PACKS, stickerPacks } from '#media/stickerpacks';
import { openShop } from '#screens';
import { sendSticker } from '../sending/send';
import type { ChatView } from '../view';
import { addPictures } from './addpictures';
import { previewSticker } from './preview';
import { forgetSticker, isGone, mediaOf, recentStickers, rememberSticker } from './recent';
import { closePanel } from './toggle';

/**
 * Official packs and packs without an owner are never the user's own.
 */
const isOwn = ({ official, owner_id: id }: StickerPack): boolean => !official && !!id && isMe({ id });

/** The keys of the tabs: "recent", "my", the id of a built-in pack, or "s" with the id of a pack from the service. */
const keyOf = ({ id }: StickerPack): string => `s${id}`;

/** The sticker tab: recent stickers, the user's packs, and those they make themselves. */
export function drawStickers(view: ChatView, pane: HTMLElement, signal: AbortSignal): void {
  const strip = h(html`<div class="emoji-packs"></div>`);
  const body = h(html`<div class="emoji-body"></div>`);
  pane.replaceChildren(strip, body);
  rollSideways(strip);

  // The last answer of the service. It stays in use when a later request fails.
  let packs: StickerPack[] = [];
  /** The stickers on screen: their buttons carry the index. */
  let shown: StickerMedia[] = [];
  // Each `draw` takes a new token from this, and after its wait gives up if a later one has begun.
  const begin = latest();

  const cell = (sticker: Partial<Sticker>, pack?: number): Html => {
    // `push` returns the new length, so the index is one less: the first sticker gets 0. Since
    // making a cell also adds to `shown`, the array has to be emptied before a body is built.
    const at = shown.push(mediaOf(sticker, pack)) - 1;
    return html`<button data-act="send" data-at="${at}" aria-label="Стикер ${sticker.emoji}">${stickerEl(sticker, { size: '100%', play: false })}</button>`;
  };
  const grid = (stickers: Partial<Sticker>[], pack?: number): Html =>
    html`<div class="emoji-grid wide">${each(stickers, (sticker) => cell(sticker, pack))}</div>`;

  const bodyOf = (key: string): Html => {
    // The key is tried as a built-in pack, then as one from the service, then as "my". Everything
    // else ends at the recent stickers.
    const builtin = STICKER_PACKS.find(({ id }) => id === key);
    const pack = packs.find((one) => keyOf(one) === key);
    if (builtin) {
      // These buttons carry the emoji itself and no index, so they have their own action and add
      // nothing to `shown`.
      const signs = builtin.list.map(
        (emoji) => html`<button data-act="emoji-sticker" data-emoji="${emoji}">${animEmoji(emoji, 60)}</button>`,
      );
      return html`<h4 aria-level="2">${builtin.title}</h4><div class="emoji-grid wide">${signs}</div>`;
    }
    if (pack)
      return html`<h4 aria-level="2">${pack.title}<button class="icon-btn" data-act="remove" data-id="${pack.id}" aria-label="Убрать набор">${icon('trash', 20)}</button></h4>${grid(pack.stickers, pack.id)}`;
    if (key === 'my') return ownPacks();
    const recent = recentStickers();
    return recent.length ? html`<h4 aria-level="2">Недавние</h4>${grid(recent)}` : nothing();
  };
  // An own pack is listed even when empty, since this is where it gets its first pictures.
  const ownPacks = (): Html => html`
    ${each(
      packs.filter(isOwn),
      ({ id, title, stickers }) => html`
        <h4 aria-level="2">${title}<button class="icon-btn" data-act="fill" data-id="${id}" aria-label="Добавить картинки">${icon('plus', 20)}</button></h4>
        ${stickers.length ? grid(stickers, id) : html`<p class="note">Пусто — нажмите «+», чтобы добавить картинку</p>`}`,
    )}
    <button class="btn small" data-act="create">${icon('plus', 20)}Создать свой набор стикеров</button>`;

  /** Draws the strip and the stickers of one tab: the pressed one, or the one that was open last. */
  const draw = async (pressed?: string) => {
    // A pressed tab wins over the stored one; on the first visit the key is empty and the default
    // below applies.
    const key = pressed ?? ls.get<string | null>('st_pack') ?? '';
    const current = begin();
    const answer = await stickerPacks().catch(() => packs);
    // While the packs were loading, another tab may have been pressed or the panel may have
    // closed: an old answer must not draw over the newer state.
    if (!current() || signal.aborted) return;
    packs = answer;
    // Own packs are under "my" and get no tab. Empty ones are left out too, as the tab's picture
    // is the pack's first sticker.
    const tabs = packs.filter((pack) => pack.stickers.length && !isOwn(pack));
    const known = key === 'my' || STICKER_PACKS.some(({ id }) => id === key) || tabs.some((pack) => keyOf(pack) === key);
    // Without recent stickers, a pack is open first.
    const start = pressed === 'recent' || recentStickers().length ? 'recent' : tabs.length ? keyOf(tabs[0]) : STICKER_PACKS[0].id;
    // A stored key may name a pack that has since been removed; then the default opens. "recent"
    // isn't counted as known either: stored, it gives way to a pack while there are no recent
    // stickers, but pressed, it opens with its empty notice.
    const chosen = known ? key : start;
    const tab = (value: string, name: string, sign: Html) =>
      html`<button role="tab" data-act="show" data-key="${value}" aria-label="${name}" title="${name}" aria-selected="${value === chosen}">${sign}</button>`;
    fill(
      strip,
      html`<div role="tablist" aria-label="Наборы">${tab('recent', 'Недавние', icon('clock'))}${each(tabs, (pack) =>
        tab(keyOf(pack), pack.title, stickerEl(pack.stickers[0], { size: 32, play: false })),
      )}${STICKER_PACKS.map(({ id, title, list }) => tab(id, title, animEmoji(list[0], 30)))}${tab('my', 'Мои наборы', icon('sticker'))}</div><button data-act="shop" aria-label="Магазин стикеров">${icon('bag')}</button>`,
    );
    // There is always a selected tab, because `chosen` is either one of the keys drawn above or a
    // default taken from them.
    const selected = $('[aria-selected="true"]', strip)!;
    // Centres the tab: at offset 400 with a width of 40, in a strip 300 wide, the scroll goes to
    // 400 − 130 = 270.
    strip.scrollTo({ left: selected.offsetLeft - (strip.clientWidth - selected.offsetWidth) / 2 });
    // Emptied right before `bodyOf`, which fills it again, so that indexes and buttons match.
    shown = [];
    fill(body, bodyOf(chosen));
  };

  const change = async (key: string) => {
    // The listener at the end of `drawStickers` answers this event with a redraw of its own. The
    // key is stored before the `draw` below, which reads it.
    bus.emit('stickers:changed');
    ls.set('st_pack', key);
    await draw();
  };

  onActs(
    pane,
    {
      show({ dataset }) {
        ls.set('st_pack', dataset.key);
        // The body element is reused between tabs, and would keep the scroll position of the
        // previous one.
        body.scrollTop = 0;
        void draw(dataset.key);
      },
      send({ dataset }) {
        // The media is taken out now: a redraw during the sending replaces `shown`, and the index
        // would point elsewhere.
        const media = shown[Number(dataset.at)];
        rememberSticker(media);
        void sendSticker(view, media).then(async (went) => {
          // The sticker is forgotten only if the sending failed and its file answers 404. When the
          // check itself fails, `isGone` gives false and the sticker stays.
          if (went || !(await isGone(media))) return;
          forgetSticker(media);
          void draw();
        });
      },
      'emoji-sticker': ({ dataset }) => void sendSticker(view, { builtin: 'noto', emoji: dataset.emoji }),
      shop() {
        closePanel(view);
        void openShop('stickers');
      },
      remove: (button) =>
        void busy(button, async () => {
          // The id in the markup is text, hence the conversion before the comparison.
          const { id, title } = packs.find((pack) => pack.id === Number(button.dataset.id))!;
          const text = `${quoted(title)} можно будет снова добавить бесплатно в магазине`;
          if (!(await confirmDlg('Убрать набор?', text, 'Убрать'))) return;
          // Uses the same `inTurn` name as the posting of pictures to this pack.
          await inTurn(`pack ${id}`, () => api.del(`/api/stickers/packs/${id}`));
          await change('recent');
        }),
      create: (button) =>
        void busy(button, async () => {
          const title = await promptDlg('Новый набор стикеров', '', 'Название набора', false, LENGTHS.pack);
          // A cancelled or empty prompt creates nothing.
          if (!title) return;
          await makePack(title);
          toast('Набор создан — добавляйте стикеры');
          await change('my');
        }),
      fill: (button) =>
        void busy(button, async () => {
          // Without picked files nothing has changed, and the tab isn't redrawn.
          if (await addPictures(Number(button.dataset.id))) await change('my');
        }),
    },
    { signal },
  );
  // Only buttons with an index into `shown` match; the emoji of built-in packs have no preview.
  longPress(body, (_, { dataset }) => previewSticker(shown[Number(dataset.at)]), { ms: 380, match: '[data-act="send"]', signal });
  // Packs also change outside this tab's own handlers, for example when a batch of uploaded
  // pictures is done.
  bus.on('stickers:changed', () => void draw(), { signal });
  void draw();
}

/**
 * Shown for an empty recent list. Its button needs no handler here, as the pane handles `shop`
 * wherever it appears.
 */
const nothing = (): Html => html`
  <div class="empty">
    ${animEmoji('✨', 64)}<h2>Здесь появятся отправленные стикеры</h2>
    <p>Больше анимированных наборов — в магазине</p><button class="btn small" data-act="shop">Магазин стикеров</button>
  </div>`;
