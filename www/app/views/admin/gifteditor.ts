/*
 * Opens a sheet in which a gift for the shop is created or changed, with a card that shows the
 * result while one types. The form fields, the chosen tier and the variables `media` and
 * `media_type` together hold the state, and `paint` rebuilds the preview from them after each
 * change. A picked file is checked and uploaded on its own, and its address lands in `media`.
 * Saving waits for that upload, reads the fields and only then posts the gift, closes the sheet
 * and calls `onDone`.
 */
import { LARGEST_FILE, LENGTHS } from '#common/limits';
import { fmt, rublesOf } from '#common/money';
import type { AdminGift } from '#common/records/admin';
import type { GiftTier } from '#common/types';
import { giftCard } from '#components/gift';
import { ApiError, api } from '#core/api';
import { choices } from '#kit/choices';
import { isPicture } from '#kit/files';
import { bindForm, field } from '#kit/form';
import { $, fill, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { TIERS } from './tables';
import { uploadField } from './uploadfield';

/** Whether a file is a video. Some devices give no type, only the name. */
export const isFilm = ({ type, name }: Pick<File, 'type' | 'name'>): boolean =>
  type.startsWith('video/') || /\.(?:mp4|webm|mov)$/i.test(name);

const tint = (name: string, label: string, value: string) =>
  html`<label>${label}<input type="color" name="${name}" value="${value}"></label>`;

/** Creates a gift or edits one. `onDone` runs after it was saved. */
export function giftEditor(gift: AdminGift | null, onDone: () => void): void {
  // The defaults serve a new gift as well as an existing one without colours.
  const [light = '#ffe7b0', bright = '#ff9f0a'] = gift?.bg ?? [];
  // These two change while the sheet is open: an upload sets them and the button for removing the
  // file clears them. Both the preview and the saved gift read `media`.
  let { media = null, media_type } = gift ?? {};
  // 'limited' follows from the print run and isn't picked by hand. A limited gift therefore starts
  // with 'legendary' as its choice, which shows as soon as the limit is emptied.
  const tier = gift?.tier === 'limited' ? 'legendary' : (gift?.tier ?? 'common');
  const { el, body, close, signal } = sheet({
    title: gift ? 'Изменить подарок' : 'Новый подарок',
    full: true,
    body: html`
      <form class="form">
        <div class="adm-preview"></div>
        ${!!media && html`<button type="button" class="btn small">Убрать файл, использовать эмодзи</button>`}
        ${field('name', 'Название', { value: gift?.name, max: LENGTHS.gift })}
        ${field('emoji', 'Эмодзи', { value: gift?.emoji || '🎁', max: LENGTHS.emoji })}
        <div class="adm-pair">
          ${field('price', 'Цена, ₽', { value: fmt(gift?.price || 50), inputmode: 'decimal' })}
          ${field('limit', 'Тираж', { value: gift?.lim || '', inputmode: 'numeric', max: 7 })}
        </div>
        <h2 class="section">Редкость</h2>
        <div class="chips adm-tiers" role="radiogroup" aria-label="Редкость">${Object.entries(TIERS).map(
          ([key, label]) =>
            html`<button type="button" class="chip" role="radio" data-value="${key}" aria-checked="${key === tier}">${label}</button>`,
        )}</div>
        <h2 class="section">Цвет фона</h2>
        <div class="adm-pair adm-tints">${tint('light', 'Светлый', light)}${tint('bright', 'Яркий', bright)}</div>
        <p class="note">Тираж можно не указывать — тогда подарок без ограничений. Если указан тираж — подарок станет коллекционным: у каждого свой номер.</p>
      </form>`,
    foot: html`<button type="button" class="btn primary wide">${gift ? 'Сохранить' : 'Создать подарок'}</button>`,
  });
  const form = $<HTMLFormElement>('form', body)!;
  const [preview, without] = [$('.adm-preview', form)!, $('.btn.small', form)];
  const value = (name: string) => (form.elements.namedItem(name) as HTMLInputElement).value.trim();

  // Mirrors the form without checking it: a price that can't be read counts as 0 here, an empty
  // emoji falls back to the present, and any limit above 0 overrides the chosen tier.
  const paint = () => {
    const shown = {
      name: value('name'),
      emoji: value('emoji') || '🎁',
      price: rublesOf(value('price')) || 0,
      media,
      media_type,
      tier: Number(value('limit')) > 0 ? 'limited' : (tiers.value as GiftTier),
      bg: [value('light'), value('bright')] as [string, string],
    } as const;
    fill(preview, giftCard(shown, { size: 96 }));
  };
  // `paint` reads `tiers`, so it must not run before this constant is set. That is why the first
  // call comes further down.
  const tiers = choices($('.chips', form)!, paint);
  const file = uploadField({
    title: 'Анимация или картинка',
    hint: 'MP4 / WebM (анимация, лучше квадрат с прозрачным или однотонным фоном), GIF, PNG, WebP',
    accept: 'video/mp4,video/webm,image/gif,image/png,image/webp,image/jpeg',
    // A file of exactly the limit passes, and one byte more is refused with this text.
    refuse: ({ size }) => size > LARGEST_FILE.face && 'Файл больше 15 МБ',
    // A broken picture would leave an empty place in the shop.
    async prepare(file) {
      // Only pictures are test-opened; a film goes straight to the upload.
      if (!isFilm(file) && !(await isPicture(file))) throw new ApiError('Эту картинку не удалось открыть');
      return file;
    },
    // The kind is judged by the picked file and not by its new address, so a film without a type
    // but with a telling name is still treated as a video.
    onDone({ url }, picked) {
      media = url;
      media_type = isFilm(picked) ? 'video' : 'image';
      paint();
    },
    signal,
  });
  preview.after(file.el);
  // The button exists only if the gift had a file when the sheet opened. It drops the newly picked
  // file too, since otherwise that one could still take the place of the emoji.
  without?.addEventListener('click', () => {
    file.clear();
    media = null;
    media_type = undefined;
    without.remove();
    paint();
  });
  form.addEventListener('input', paint);
  paint();

  bindForm(form, {
    button: $('.sheet-foot > .btn', el),
    // An empty limit passes, because the pattern allows no digits at all. A price has to be
    // readable for `rublesOf`.
    check: ({ price, limit }) => ({
      price: Number.isNaN(rublesOf(price)) && 'Введите цену, например 50',
      limit: !/^\d*$/.test(limit) && 'Введите целое число или оставьте пустым',
    }),
    async submit() {
      // Waits for the upload first. The fields are read afterwards, since they may have changed meanwhile.
      await file.result();
      // The order of the names must match the order of the variables. `light` and `bright` hide
      // the initial colours of the same name here.
      const [name, emoji, price, limit, light, bright] = ['name', 'emoji', 'price', 'limit', 'light', 'bright'].map(value);
      // An empty limit becomes 0, meaning no limit. `media` also has its final value by now, since
      // the wait is over.
      const kind = { name, emoji, price: rublesOf(price), limit: Number(limit), tier: tiers.value, bg: [light, bright], media };
      // An edit also sends the key and, as `seen`, the gift as it was when the sheet opened. A new
      // gift has neither.
      await api.post('/api/admin/gifts', gift ? { key: gift.key, ...kind, seen: gift } : kind);
      close();
      toast(gift ? 'Подарок обновлён' : 'Подарок добавлен в магазин 🎁');
      onDone();
    },
  });
}
