/*
 * Edits one of the user's packs: its title, description, price, publication and pictures, as well
 * as its removal. The page never changes its copy of the pack itself. Each action sends a request
 * and then announces the change on the bus, and the listener here loads the pack anew and redraws
 * it. Actions read the last drawn `pack`, and run through one shared wrapper that keeps their
 * button busy until they finish.
 */
import { pluralForm } from '#common/format';
import { coins } from '#common/money';
import type { OpenCreatorPack } from '#common/records/packmarket';
import { TYPE } from '#components/packs';
import { paySection } from '#components/paylook';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { inTurn } from '#core/wishes';
import { type Act, busy, onActs } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { stickerEl } from '#media/sticker';
import { openMarketPack } from '#screens';
import { askField, type PackField } from './fields';
import { addItems, changeItem } from './items';
import { creatorPack } from './records';
import './packmarket.css';

const NOTES = {
  stickers: 'Нажмите на стикер, чтобы задать смайлик-подсказку или удалить. Стикер: до 2 МБ, лучше 512×512 с прозрачным фоном.',
  emoji: 'Нажмите на эмодзи, чтобы задать смайлик-подсказку или удалить. Эмодзи: квадрат, до 512 КБ.',
};

/**
 * `data-name` travels back through the `field` action to askField(), so `name` must be a key that
 * is known there.
 */
const fieldRow = (name: PackField, label: string, value: string | Html): Html => html`
  <button type="button" class="item market-field" data-act="field" data-name="${name}">
    <span class="grow"><small>${label}</small>${value}</span>${icon('edit', 20)}
  </button>`;

const figure = (value: string | number, label: string): Html => html`<span><b>${value}</b>${label}</span>`;

/**
 * Two texts depend on more than one flag. A moderator's ban replaces the note on visibility,
 * whatever `listed` says, and a pack with at least one sale is offered for withdrawal, not
 * deletion, in line with the question drop() asks.
 */
function content({ type, title, description, price, listed, banned, sales, earned, count, items }: OpenCreatorPack): Html {
  const seen = listed ? 'Набор виден всем и его можно купить' : 'Набор виден только вам';
  return html`
    <div class="pay-figures market-figures">
      ${figure(sales, pluralForm(sales, 'покупка', 'покупки', 'покупок'))}${figure(coins(earned), 'заработано')}${figure(count, pluralForm(count, ...TYPE[type].nouns))}
    </div>
    <div class="list">
      ${fieldRow('title', 'Название', title)}
      ${fieldRow('description', 'Описание', description || html`<span class="market-none">Не задано</span>`)}
      ${fieldRow('price', 'Цена', price > 0 ? coins(price) : 'Бесплатно')}
      ${switchRow('listed', 'Продавать в маркете', listed, { sub: banned ? 'Снят с продажи модератором' : seen })}
    </div>
    ${paySection(TYPE[type].title, String(count))}
    <div class="market-items ${type}">
      ${each(
        items,
        (item) => html`
          <button type="button" data-act="item" data-id="${item.id}" aria-label="${TYPE[type].nouns[0]} ${item.emoji}">
            <span data-keep="${item.id}">${stickerEl(item, { size: '100%' })}</span><small>${item.emoji || '🙂'}</small>
          </button>`,
      )}
      <button type="button" class="market-add" data-act="add" aria-label="Добавить">${icon('plus', 28)}</button>
    </div>
    <p class="note market-note">${NOTES[type]} Анимация: GIF, WEBM или TGS.</p>
    <button type="button" class="btn wide" data-act="preview">${icon('bag', 20)}Как его видят покупатели</button>
    <button type="button" class="btn danger wide market-drop" data-act="drop">${sales ? 'Снять с продажи' : 'Удалить набор'}</button>`;
}

/** Edits one of the user's packs: content, name, price and publication. */
export function editPack(id: number): void {
  // Serves both as the address and as the key for inTurn(). Adding pictures builds the same string
  // for the same pack, so uploads and edits take their turns in one queue. Change one of them and
  // the other must follow.
  const path = `/api/creator/packs/${id}`;
  const { el, signal, close } = page({ title: 'Набор', body: html`<div class="page-body"></div>` });
  // Set by the first draw. The handlers need no check for it, since the buttons they answer to are
  // drawn from the pack itself.
  let pack: OpenCreatorPack;
  const body = $('.page-body', el)!;
  const view = remote<OpenCreatorPack>(body, {
    load: () => api.get(path, { as: creatorPack, signal }),
    draw(answer) {
      pack = answer;
      // The page opens with a general title, and the pack's real one replaces it with every draw,
      // so a renamed pack shows its new name after the reload.
      $('.page-head > .title', el)!.textContent = pack.title;
      redraw(body, content(pack));
    },
    waits: html`<span class="spin"></span>`,
    signal,
  });
  // A sale changes the balance.
  for (const change of ['stickers:changed', 'wallet:balance'] as const) bus.on(change, () => void view.reload(), { signal });

  // `changes` holds only the fields to alter. The toast and the event wait for the server, so a
  // refused change is neither confirmed nor followed by a reload.
  const change = async (changes: Partial<OpenCreatorPack>, done: string) => {
    await inTurn(path, () => api.patch(path, changes));
    toast(done);
    bus.emit('stickers:changed');
  };
  const drop = async () => {
    // Buyers keep a pack that has been sold, so the question then speaks of withdrawal. Without
    // sales it warns of a deletion that can't be undone. The request is the same in both cases.
    const agreed = pack.sales
      ? await confirmDlg('Снять набор с продажи?', 'У тех, кто уже купил, набор останется.', 'Снять', true)
      : await confirmDlg('Удалить набор?', 'Действие нельзя отменить.', 'Удалить', true);
    if (!agreed) return;
    await inTurn(path, () => api.del(path));
    toast('Готово');
    // The page closes before the event goes out. Its own listener is tied to the page's signal,
    // and would otherwise ask the server for a pack that may just have been deleted.
    close();
    bus.emit('stickers:changed');
  };
  // Each entry returns its promise, which is what lets the wrapper below see when the work has
  // ended. An action that drops its promise would free the button too early.
  const acts: Record<string, (button: HTMLElement) => Promise<unknown>> = {
    async field({ dataset }) {
      const changes = await askField(dataset.name as PackField, pack);
      // No result means the dialog was cancelled or the price was unreadable, and then no request
      // is made.
      if (changes) await change(changes, 'Сохранено');
    },
    // Both the new value and the toast are taken from the pack as drawn at the moment of the
    // press: with `listed` true it sends false and reports the withdrawal.
    listed: () => change({ listed: !pack.listed }, pack.listed ? 'Набор снят с продажи' : 'Набор опубликован в маркете 🎉'),
    add: () => addItems(pack),
    // The id on the button comes from the same list of items that is searched here, hence the
    // assertion that there is a match.
    item: ({ dataset }) => changeItem(pack.items.find((item) => item.id === Number(dataset.id))!, pack.type),
    preview: () => openMarketPack(id),
    drop,
  };
  // Wraps every action with busy() in one place, so a new entry in `acts` gets the same treatment
  // without further code.
  onActs(
    el,
    Object.fromEntries(Object.entries(acts).map(([name, run]): [string, Act] => [name, (button) => void busy(button, () => run(button))])),
  );
}
