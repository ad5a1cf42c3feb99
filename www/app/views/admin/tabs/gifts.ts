/*
 * Lets staff create, price, hide, delete and give out the shop's gifts, and set the buyback
 * percentage. `gifts` loads everything once, builds a fixed frame, and later redraws only the wall
 * of cards inside it. `office` is the state they share: the cards are drawn from it, and a tap
 * finds its gift in it by key. Changes to gifts aren't patched in; they go to the service, and
 * `reload` then fetches the whole office again. News on the bus takes the same path.
 */
import { fmt } from '#common/money';
import type { AdminGift, GiftOffice } from '#common/records/admin';
import { giftCard } from '#components/gift';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { flag, list, number, record, text, word } from '#core/records';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { bindForm, field } from '#kit/form';
import { $, each, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { giftEditor } from '../gifteditor';
import { grantGift, tierOf } from '../grantgift';
import type { StaffTab, Tab } from '../tab';
import '../gifts.css';

/**
 * A gift without the `active` flag counts as hidden, and one without `lim` as unlimited. `media`,
 * `media_type` and `tier` have no default and may be missing.
 */
const checkGift = record<AdminGift>(
  {
    key: text,
    name: text,
    emoji: text,
    media: text,
    media_type: word,
    price: number,
    lim: number,
    issued: number,
    tier: word,
    active: flag,
  },
  ['key'],
  { name: '', emoji: '🎁', price: 0, lim: 0, issued: 0, active: false },
);
const read = record<GiftOffice>({ sell_pct: number, list: list(checkGift) }, ['list'], { sell_pct: 0 });

const card = (gift: AdminGift): Html => {
  // Hidden gifts say so whatever their limit. A limit of 0 means none and gives no ribbon, while
  // 37 issued of 100 gives "37/100".
  const ribbon = gift.active ? (gift.lim ? `${gift.issued}/${gift.lim}` : undefined) : 'скрыт';
  // `data-id` leads a tap back to the gift. `data-keep` contains the whole gift, so it differs as
  // soon as one of its fields does.
  return html`
    <button type="button" class="${!gift.active && 'veiled'}" data-act="open" data-id="${gift.key}" data-keep="${JSON.stringify(gift)}">
      ${giftCard({ ...gift, tier: tierOf(gift) }, { size: 56, ribbon })}<small class="adm-issued">выдано ${fmt(gift.issued)}</small>
    </button>`;
};

/**
 * The shop's heading stays even with 0 gifts, but the hidden ones get a heading only if there are
 * some.
 */
const shelves = (gifts: readonly AdminGift[]): Html => {
  const [sold, hidden] = [gifts.filter(({ active }) => active), gifts.filter(({ active }) => !active)];
  return html`
    <h2 class="section"><span>В магазине</span><span>${sold.length}</span></h2>
    <div class="gift-wall">${each(sold, card)}</div>
    ${!!hidden.length && html`<h2 class="section">Скрытые</h2><div class="gift-wall">${each(hidden, card)}</div>`}`;
};

/** The gifts of the shop: creating, pricing, hiding and giving them. */
async function gifts(box: HTMLElement, { signal }: Tab): Promise<void> {
  const load = () => api.get('/api/admin/gifts', { as: read, signal });
  let office = await load();
  // The tab may have been left during the load. Filling the box then would draw over whatever is
  // open now.
  if (signal.aborted) return;
  fill(
    box,
    html`
      <div class="adm-duo">
        <button type="button" class="btn primary" data-act="create">${icon('plus', 20)}Создать</button>
        <button type="button" class="btn" data-act="grant">${icon('gift', 20)}Выдать</button>
      </div>
      <form class="adm-duo">${field('sell_pct', 'Выкуп подарка, %', { value: office.sell_pct, inputmode: 'numeric' })}<button type="button" class="btn">Сохранить</button></form>
      <div class="adm-box"></div>`,
  );
  // The percentage form lies outside the wall, so `draw` leaves its input alone.
  const [wall, form] = [$('.adm-box', box)!, $<HTMLFormElement>('form', box)!];
  const share = form.elements.namedItem('sell_pct') as HTMLInputElement;
  const draw = () => redraw(wall, shelves(office.list));
  draw();

  const begin = latest();
  const reload = async () => {
    // Marks this load as the newest. If two events start two loads and the first answer arrives
    // last, `current()` is false for it and the old list is dropped.
    const current = begin();
    const answer = await load();
    if (!current() || signal.aborted) return;
    // A value that is being typed stays.
    if (share.value === String(office.sell_pct)) share.value = String(answer.sell_pct);
    // Must follow the comparison above, which needs the old percentage to tell whether the input
    // was edited. With 70 loaded, an input of 70 takes over a new 75, but a typed 80 stays.
    office = answer;
    draw();
  };
  // For callers that don't wait for the result: the error is shown here, as nobody else would
  // catch it.
  const again = () => void reload().catch(showError);
  // Limited gifts are sold, and other staff members may change something.
  for (const news of ['ws:gifts_changed', 'resync'] as const) bus.on(news, again, { signal });

  bindForm(form, {
    button: $('.btn', form),
    async submit({ sell_pct }) {
      await api.post('/api/admin/gifts/settings', { sell_pct: Number(sell_pct) });
      toast('Сохранено');
    },
  });

  // Rejects if the request fails, in which case neither the toast nor the reload follows.
  const erase = async ({ key, name }: AdminGift) => {
    if (!(await confirmDlg('Удалить подарок?', name, 'Удалить', true))) return;
    // The key is encoded, so that a character such as "/" in it can't change the address.
    await api.del(`/api/admin/gifts/${encodeURIComponent(key)}`);
    toast('Удалено');
    await reload();
  };
  onActs(box, {
    create: () => giftEditor(null, again),
    // Offers only gifts that are in the shop. The menu of a single gift passes the whole list
    // instead, so a hidden gift can be given out from there.
    grant: () => grantGift(office.list.filter(({ active }) => active)),
    async open(button) {
      const gift = office.list.find(({ key }) => key === button.dataset.id);
      // The card may be older than `office`: a gift that has gone since is ignored.
      if (!gift) return;
      const { active, issued, name, key } = gift;
      // Each entry's value is a function, so the menu only picks the action and nothing runs while
      // it is open.
      const chosen = await actionSheet<() => unknown>(
        [
          { label: 'Изменить', icon: 'edit', value: () => giftEditor(gift, again) },
          { label: 'Выдать пользователю', icon: 'gift', value: () => grantGift(office.list, key) },
          {
            label: active ? 'Скрыть из магазина' : 'Вернуть в магазин',
            icon: active ? 'eyeOff' : 'eye',
            // Sends the opposite of the state that the menu's label was made from. The reload then
            // moves the card to the other shelf.
            value: () => api.post(`/api/admin/gifts/${encodeURIComponent(key)}/active`, { active: !active }).then(reload),
          },
          {
            label: 'Удалить',
            icon: 'trash',
            danger: true,
            value: () => erase(gift),
            sub: issued ? 'Уже выдан — будет скрыт, у владельцев останется' : 'Удалить навсегда',
          },
        ],
        name,
      );
      // Runs the chosen action with the card marked as busy. When the menu is closed without a
      // choice, there is nothing to call.
      await busy(button, async () => chosen?.());
    },
  });
}

/**
 * Has no `news`, because the tab listens to the bus itself.
 */
export default {
  key: 'gifts',
  title: 'Подарки',
  icon: 'gift',
  sub: 'Коллекционные подарки',
  place: ['Контент', 2],
  duty: 'service',
  draw: gifts,
} satisfies StaffTab;
