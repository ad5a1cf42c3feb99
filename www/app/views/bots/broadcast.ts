/*
 * Lets an owner write a message with an optional photo and link button, send it to a bot's users,
 * and follow it in the history below. A chosen photo is compressed and uploaded at once, and
 * sending only refers to its address. `send` checks the fields, asks for confirmation, posts the
 * message and reloads the history, which keeps reloading while a broadcast runs. The page's signal
 * ends requests and timers and releases the preview.
 */
import { dayMonth, hm } from '#common/format';
import { LENGTHS } from '#common/limits';
import { plainText } from '#common/messages/plaintext';
import { fmt } from '#common/money';
import { own } from '#common/own';
import type { Bot, BotBroadcast, BotStats } from '#common/records/bots';
import { ApiError, api } from '#core/api';
import { debounce } from '#core/async';
import { resender } from '#core/net/resend';
import { upload } from '#core/net/upload';
import { busy, onActs } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { during } from '#kit/during';
import { compressImage, pickFiles } from '#kit/files';
import { field } from '#kit/form';
import { $, each, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page, stillWanted } from '#kit/pages';
import { remote } from '#kit/remote';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { checkBroadcasts, fetchStats } from './answers';
import { reachedText } from './users';
import './bots.css';

/**
 * `url` is the uploaded picture that the message refers to; `preview` is an object URL of the
 * local copy, valid until it is revoked.
 */
interface Photo {
  url: string;
  w: number;
  h: number;
  preview: string;
}

const STATUS: Record<string, string> = {
  running: '⏳ идёт',
  done: '✅ готово',
  cancelled: '⏹ остановлена',
  interrupted: '⚠️ прервана перезапуском',
};

/** Cuts a text at the end of a word. */
function shortened(text: string, most: number): string {
  // Spread into code points, so the cut can't split an emoji made of two UTF-16 units.
  const signs = [...text];
  // The last word of the cut piece is dropped, even if it happened to be whole: "one two three"
  // cut at 9 is "one two t" and becomes "one two…". A piece without spaces stays as cut.
  return signs.length > most
    ? `${signs
        .slice(0, most)
        .join('')
        .replace(/\s+\S*$/, '')}…`
    : text;
}

function castRow({ id, text, status, sent, total, skipped, created_at }: BotBroadcast): Html {
  const running = status === 'running';
  // A status missing from the table is shown under its own name. `skipped` gives false when it is
  // 0, and the filter below removes it.
  const facts = [
    own(STATUS, status) ?? status,
    `доставлено ${fmt(sent)} из ${fmt(total)}`,
    skipped > 0 && `пропущено ${fmt(skipped)}`,
    `${dayMonth(created_at)}, ${hm(created_at)}`,
  ];
  // A message whose plain text is empty is listed as a photo. The bar stands at 0% while `total`
  // is 0, which avoids a division by zero; 50 of 200 gives 25%.
  return html`
    <div class="item">
      <span class="grow">${shortened(plainText(text), 60) || '📷 Фото'}<small>${facts.filter(Boolean).join(' · ')}</small>
        ${running && html`<i class="bot-cast-run" style="--v:${total ? (sent / total) * 100 : 0}%"></i>`}</span>
      ${running && html`<button type="button" class="icon-btn danger" data-act="cancel" data-id="${id}" aria-label="Остановить рассылку">${icon('close', 20)}</button>`}
    </div>`;
}

const photoSlot = (photo: Photo | null): Html =>
  photo
    ? html`<div class="bot-cast-photo"><img src="${photo.preview}" alt="Фото рассылки"><button type="button" class="icon-btn" data-act="unphoto" aria-label="Убрать фото">${icon('close', 20)}</button></div>`
    : html`<button type="button" class="btn" data-act="photo">${icon('image', 20)}Добавить фото</button>`;

/**
 * Without figures, the card promises no number and speaks of all users.
 */
function reach(stats: BotStats | null): Html {
  const { reachable = 0, blocked = 0 } = stats ?? {};
  return html`
    <div class="bot-cast-reach"><span class="tile orange">${icon('megaphone', 28)}</span>
      <span class="grow"><b>${stats ? reachedText(reachable) : 'Сообщение получат все пользователи бота'}</b>
        <small>${blocked ? `${fmt(blocked)} заблокировали бота — им не придёт` : 'Все, кто запускал бота'}</small></span></div>`;
}

/** The page that sends a message to all users of a bot, and lists earlier ones. */
export async function openBroadcast(bot: Pick<Bot, 'id' | 'username'>): Promise<void> {
  // Taken before the wait, so that it can tell afterwards whether the user has moved on and the
  // page should no longer open.
  const wanted = stillWanted();
  // The figures are only for information, so the page also opens without them.
  const stats = await fetchStats(bot).catch(() => null);
  if (!wanted()) return;

  const path = `/api/mybots/${bot.id}`;
  const body = h(html`
    <div class="page-body"><div class="bot-cast">
      ${reach(stats)}
      ${field('text', 'Текст рассылки (**жирный**, __курсив__, ссылки)', { lines: true, max: LENGTHS.broadcast })}
      <div data-part="photo">${photoSlot(null)}</div>
      <h2 class="section">Кнопка (необязательно)</h2>
      ${field('label', 'Текст кнопки, например «Открыть»', { max: 64 })}
      ${field('link', 'Ссылка кнопки (https://…)', { max: LENGTHS.webAddress, plain: true, inputmode: 'url' })}
      <button type="button" class="btn primary wide" data-act="send">Отправить рассылку</button>
      <h2 class="section">История</h2>
      <div class="list" data-part="history"></div>
    </div></div>`);
  const { signal } = page({ title: `Рассылка @${bot.username}`, body });
  const [text, label, link] = ['text', 'label', 'link'].map((name) => $<HTMLInputElement>(`[name="${name}"]`, body)!);
  // One for the whole page, since it has to remember a failed message: sending the same one again
  // then uses the same key and can't go out twice.
  const resend = resender();
  let photo: Photo | null = null;
  // True from the choice of a photo until its upload has ended, well or badly.
  let coming = false;

  const setPhoto = (next: Photo | null) => {
    // The browser keeps the picture in memory until its object URL is revoked, so each replaced
    // preview is released here.
    if (photo) URL.revokeObjectURL(photo.preview);
    photo = next;
    fill($('[data-part="photo"]', body)!, photoSlot(photo));
  };
  // Covers the photo still in the form when the page closes.
  signal.addEventListener('abort', () => photo && URL.revokeObjectURL(photo.preview));

  const history = remote<BotBroadcast[]>($('[data-part="history"]', body)!, {
    load: () => api.get(`${path}/broadcasts`, { as: checkBroadcasts, signal }),
    draw(casts) {
      // Each answer with a running broadcast plans the next reload, so the updates stop by
      // themselves when none is left.
      if (casts.some(({ status }) => status === 'running')) again();
      return casts.length ? html`${each(casts, castRow)}` : html`<div class="item"><span class="grow">Рассылок ещё не было</span></div>`;
    },
    waits: html`<div class="item"><span class="grow">Загрузка…</span></div>`,
    signal,
  });
  // The numbers of a running broadcast are updated every 2 seconds. `debounce` keeps several causes from adding up.
  const again = debounce(2000, () => void history.reload());
  // Without this, a planned reload would still start after the page has closed.
  signal.addEventListener('abort', again.cancel);

  const send = async () => {
    const [words, button, url] = [text, label, link].map((input) => input.value.trim());
    // Without the photo, an incomplete message would go out to everybody.
    if (coming) return toast('Фото ещё загружается');
    // A photo alone is enough for a message.
    if (!words && !photo) return toast('Напишите текст рассылки');
    // The label decides whether there is a button. A link without a label is neither checked nor
    // sent.
    if (button && !/^https?:\/\//i.test(url)) return toast('Ссылка кнопки: начните с https:// или http://');
    const readers = stats ? `${reachedText(stats.reachable)} бота. ` : '';
    if (!(await confirmDlg('Отправить рассылку?', `${readers}Отменить уже отправленное нельзя.`, 'Отправить'))) return;
    // Remembers which photo goes out, for the comparison after the request.
    const shown = photo;
    // Built after the confirmation, with the texts read before it.
    const message = {
      text: words,
      ...(photo && { photo: photo.url, photo_w: photo.w, photo_h: photo.h }),
      buttons: button ? [[{ text: button, url, style: 'primary' }]] : null,
    };
    // A failure leaves this function here, so the text and photo stay in the form for another try.
    await resend(message, (key) => api.post(`${path}/broadcast`, { ...message, key }));
    haptic(20);
    toast('Рассылка запущена 🚀');
    // A text changed during the request belongs to the next broadcast.
    if (text.value.trim() === words) text.value = '';
    // A photo chosen while the request was running is a different object and stays for the next
    // broadcast.
    if (photo === shown) setPhoto(null);
    await history.reload();
  };

  onActs(body, {
    photo: (button) =>
      void busy(button, async () => {
        const [file] = await pickFiles('image/*');
        if (!file) return;
        coming = true;
        const sending = during('Загрузка фото…', async () => {
          const { blob, w, h } = await compressImage(file);
          // A width of 0 means that the picture couldn't be read, so it isn't uploaded.
          if (!w) throw new ApiError('Эту картинку не удалось открыть');
          const { url } = await upload(blob, 'broadcast.jpg', undefined, signal);
          // After the page has closed, nothing would revoke a new preview, so none is made.
          if (!signal.aborted) setPhoto({ url, w, h, preview: URL.createObjectURL(blob) });
        });
        // Runs after a failure too; otherwise one failed upload would block sending for as long as
        // the page is open.
        await sending.finally(() => {
          coming = false;
        });
      }),
    unphoto: () => setPhoto(null),
    send: (button) => void busy(button, send),
    cancel: (button) =>
      void busy(button, async () => {
        // The row is redrawn from the service's answer and not changed here, because some messages
        // may have gone out in the meantime.
        await api.post(`${path}/broadcasts/${button.dataset.id}/cancel`);
        await history.reload();
      }),
  });
}
