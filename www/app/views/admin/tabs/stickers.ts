/*
 * Manages the sticker packs of the shop: staff import them from an archive, change their terms and
 * delete them. `load` fetches the packs and draws them, and it runs again after each successful
 * change, so the list shows the server's state. An import asks for a file, then for a price,
 * uploads the archive and only then asks the server to make packs of it. An edit sends its request
 * from inside the dialog, while a deletion needs a second confirmation.
 */
import { plural, quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import { coins, fmt, rublesOf } from '#common/money';
import type { OfficialPack } from '#common/records/admin';
import { sticker } from '#core/answers-more';
import { api } from '#core/api';
import { ignore, latest } from '#core/async';
import { bus } from '#core/bus';
import { resender } from '#core/net/resend';
import { upload } from '#core/net/upload';
import { all, flag, number, record, text } from '#core/records';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg, modal } from '#kit/dialog';
import { pickFiles } from '#kit/files';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { redraw } from '#kit/redraw';
import { switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { stickerEl } from '#media/sticker';
import type { StaffTab, Tab } from '../tab';

/**
 * `sort` and `cover` have no default here. The dialog and `edit` therefore use 0 for a missing
 * `sort`, and the row checks `cover` before drawing it.
 */
const packs = all(
  record<OfficialPack>(
    {
      id: number,
      title: text,
      cover: sticker,
      count: number,
      price: number,
      premium: flag,
      users: number,
      sold: flag,
      active: flag,
      sort: number,
    },
    ['id'],
    { title: '', count: 0, price: 0, premium: false, users: 0, sold: false, active: true },
  ),
);

const priceText = (price: number): string => (price ? coins(price) : 'бесплатно');

const packRow = ({ title, cover, count, price, premium, users, active }: OfficialPack): Html => html`
  <button type="button" class="item${!active && ' adm-off'}" data-act="edit">
    <span class="adm-cover" data-keep="${cover?.url ?? ''}">${cover && stickerEl(cover, { size: 46, play: false })}</span>
    <span class="grow"><b class="name">${title}${premium && ' ⭐'}</b><small>${count} шт · ${priceText(price)} · у ${plural(users, 'человека', 'человек', 'человек')}${!active && ' · скрыт'}</small></span>
    ${icon('chevron', 20)}
  </button>`;

/**
 * The list stays empty in this template, because `LongList` fills it. The progress bar starts
 * hidden, and `take` shows it during an upload.
 */
const content = (count: number): Html => html`
  <button type="button" class="btn primary wide" data-act="import">${icon('upload', 20)}Загрузить наборы (ZIP)</button>
  <p class="note">В архиве — папки наборов со стикерами .tgs, .webm, .webp или .png. Каждая папка станет отдельным набором в магазине. Наборы хранятся на сервере отдельно (data/stickerpacks) и не пропадают при обновлении. Чтобы удалить набор — нажмите на него.</p>
  <span class="progress adm-progress" data-keep="progress" hidden></span>
  <h2 class="section">Наборы<small>${count}</small></h2>
  <div class="list" data-keep="packs"></div>`;

interface Terms {
  price: number;
  premium: boolean;
}

const PRICE = 'Цена, ₽ (0 — бесплатно)';
/**
 * The field must exist in the dialog. Spaces around the value are cut off, so a field with only
 * spaces counts as empty.
 */
const typed = (dialog: HTMLElement, name: string): string => $<HTMLInputElement>(`[name="${name}"]`, dialog)!.value.trim();
/**
 * A switch is a button and not an input, so its state is read from `aria-checked`.
 */
const isOn = (dialog: HTMLElement, name: string): boolean => $(`[data-act="${name}"]`, dialog)!.ariaChecked === 'true';
/** An empty field counts as 0, and an invalid one as `NaN`. */
const sumOf = (typed: string): number => (typed ? rublesOf(typed) : 0);

/**
 * Resolves with `null` when cancelled. One answer goes with the whole archive, so all its new
 * packs get the same terms.
 */
const askTerms = (): Promise<Terms | null> =>
  modal<Terms>({
    title: 'Цена новых наборов',
    html: html`${field('price', PRICE, { value: 0, inputmode: 'decimal' })}${switchRow('premium', 'Бесплатно для Premium', false)}`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Загрузить',
        cls: 'primary',
        // The price can still be `NaN` at this point. `send` gets this object next and refuses it.
        collect: (dialog) => ({ price: sumOf(typed(dialog, 'price')), premium: isOn(dialog, 'premium') }),
        // Checked here, before a large archive is uploaded for nothing.
        async send({ price }) {
          // `NaN` isn't equal to itself, so a plain comparison wouldn't find it.
          if (Number.isNaN(price)) throw new Error('Цена: нужна сумма в рублях');
        },
      },
    ],
  });

/** Edits a pack. Resolves with "delete" when it should be deleted. */
const askPack = (pack: OfficialPack, save: (changes: object) => Promise<unknown>): Promise<object | 'delete' | null> =>
  modal<object | 'delete'>({
    title: pack.title,
    html: html`
      ${field('title', 'Название', { value: pack.title, max: LENGTHS.pack })}
      ${field('price', PRICE, { value: fmt(pack.price), inputmode: 'decimal' })}
      ${field('sort', 'Порядок', { value: pack.sort ?? 0, inputmode: 'numeric' })}
      ${switchRow('premium', 'Бесплатно для Premium', pack.premium)}
      ${switchRow('active', 'Показывать в магазине', pack.active)}`,
    buttons: [
      { label: 'Удалить', value: 'delete', cls: 'danger' },
      { label: 'Отмена', value: null },
      {
        label: 'Сохранить',
        cls: 'primary',
        // An order that isn't a number becomes 0: "12" gives 12, while "abc" gives `NaN` and then
        // 0. Only this button has a `send`, so "delete" and cancel leave the dialog without a
        // request.
        collect: (dialog) => ({
          title: typed(dialog, 'title'),
          price: sumOf(typed(dialog, 'price')),
          sort: Number(typed(dialog, 'sort')) || 0,
          premium: isOn(dialog, 'premium'),
          active: isOn(dialog, 'active'),
        }),
        send: save,
      },
    ],
  });

/** The service's own sticker packs. */
async function stickersAdmin(box: HTMLElement, { signal, onNews }: Tab): Promise<void> {
  // Made at the first load and used again by the later ones.
  let rows: LongList<OfficialPack> | undefined;
  const begin = latest();
  const load = async () => {
    // Loads can overlap, for example when news arrives during a save. Only the latest one may
    // draw, or a slow older answer would replace a newer list.
    const current = begin();
    const list = await api.get('/api/admin/stickers', { as: packs, signal });
    if (!current() || signal.aborted) return;
    // The content has to be drawn before the rows, because `LongList` is made on the `.list`
    // element inside it.
    redraw(box, content(list.length));
    // `edit` is a constant declared further down. It is set by the time the first load gets here,
    // since that load starts at the end of the function.
    rows ??= new LongList($('.list', box)!, { key: ({ id }) => id, row: packRow, acts: { edit }, signal });
    rows.show(list);
  };

  const resend = resender();
  const take = async () => {
    const [file] = await pickFiles('.zip,application/zip');
    // When no file was picked or the tab was closed meanwhile, the terms aren't asked for, and the
    // falsy value ends the import below.
    const terms = file && !signal.aborted && (await askTerms());
    if (!terms) return;
    // Looked up only after the dialogs, because the box may have been redrawn while they were
    // open.
    const bar = $('.adm-progress', box)!;
    bar.hidden = false;
    bar.style.setProperty('--p', '0');
    try {
      // Only a lower-case ending counts: "cats.zip" stays, and "cats.ZIP" becomes "cats.ZIP.zip".
      const name = file.name.endsWith('.zip') ? file.name : `${file.name}.zip`;
      const { url } = await upload(file, name, (part) => bar.style.setProperty('--p', String(part)), signal);
      // The key ignores the address: after an error, the same file is uploaded again to another one.
      const { made } = await resend([file.name, file.size, file.lastModified, terms], (key) =>
        api.post<{ made: unknown[] }>('/api/admin/stickers/import', { url, ...terms, key }, { held: true }),
      );
      toast(`Добавлено наборов: ${made.length}`);
    } finally {
      // Runs after an error too, so a failed upload doesn't leave the bar on the page. The error
      // itself goes on to `busy`, and the lines below are skipped.
      bar.hidden = true;
    }
    bus.emit('stickers:changed');
    await load();
  };

  const edit = async (pack: OfficialPack) => {
    const path = `/api/admin/stickers/${pack.id}`;
    const { title, price, sort = 0, premium, active } = pack;
    // The values the dialog was opened with. They are sent beside the changes, so the server can
    // tell which state the edit was based on.
    const seen = { title, price, sort, premium, active };
    /** Another staff member may have deleted the pack. */
    const failed = (error: unknown) => {
      // Refreshes the list in the background. Its own failure is ignored, so that the error of the
      // request is the one that is reported.
      load().catch(ignore);
      throw error;
    };
    // The request is made while the dialog is open, through `send`. An error is thrown back there
    // after the list was asked to refresh.
    const answer = await askPack(pack, (changes) => api.post(path, { ...changes, seen }).catch(failed));
    if (!answer || signal.aborted) return;
    if (answer === 'delete') {
      // A sold pack only leaves the shop and stays with its owners. Any other pack disappears for
      // everyone, along with its files. The toast below makes the same distinction.
      const text = pack.sold
        ? 'Его уже покупали: он пропадёт из магазина, но останется у всех, у кого есть.'
        : `Набор пропадёт из магазина${pack.users ? ` и у ${plural(pack.users, 'человека', 'человек', 'человек')}` : ''}. Файлы удалятся с сервера. Уже отправленные стикеры перестанут показываться.`;
      if (!(await confirmDlg(`Удалить набор ${quoted(pack.title)}?`, text, 'Удалить', true))) return;
      await api.del(path).catch(failed);
      bus.emit('stickers:changed');
    }
    toast(answer !== 'delete' ? 'Сохранено' : pack.sold ? 'Набор убран из магазина' : 'Набор удалён');
    await load();
  };
  onActs(box, { import: (button) => void busy(button, take) }, { signal });
  // Nobody awaits a load started by news, so it shows its own error. The first load passes its
  // error to the caller.
  onNews(() => load().catch(showError));
  await load();
}

export default {
  key: 'stk',
  title: 'Стикеры',
  icon: 'sticker',
  sub: 'Наборы стикеров',
  place: ['Контент', 3],
  duty: 'service',
  draw: stickersAdmin,
} satisfies StaffTab;
