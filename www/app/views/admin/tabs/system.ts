/*
 * Draws five blocks of service settings: protection limits, the platform fee, the media server,
 * backups and blocked addresses. Each function makes a `block` that loads and draws its own data,
 * attaches the click handlers and returns an element, and `system` puts these on the page in
 * order. The blocks share only the tab, whose signal goes into their loading requests. The two
 * forms send their values when saved and don't reload on news, while the other three do.
 */
import { ago } from '#common/format';
import { fmt, rublesOf } from '#common/money';
import type { AddressBan, BackupFile } from '#common/records/admin';
import { api } from '#core/api';
import { fetchBytes } from '#core/net/rawfile';
import { all, number, record, text, time } from '#core/records';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { during } from '#kit/during';
import { field } from '#kit/form';
import { $, each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { download } from '#kit/outside';
import { redraw } from '#kit/redraw';
import { flip, namedFor, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { block } from '../block';
import type { StaffTab, Tab } from '../tab';

interface Safety {
  /**
   * Comes as a boolean or a number. Drawing turns it into a boolean, and saving sends 1 or 0.
   */
  captcha_enabled: boolean | number;
  reg_per_ip: number;
  spam_burst: number;
  spam_repeat: number;
  spam_ban_strikes: number;
}

interface Copies {
  list: BackupFile[];
  /** The number of daily backups that are kept, and of those made by hand. */
  keep: number;
  /**
   * When it is missing or 0, the note about copies made by hand is left out.
   */
  keep_own?: number;
}

interface Live {
  livekit?: boolean;
  /**
   * Decides whether there is a switch at all. Without an installed server, a note on how to set
   * one up takes its place, and `livekit` isn't looked at.
   */
  livekit_installed?: boolean;
  limits?: { call: number; stream: number };
}

/**
 * Each key is the name of a form field, of a loaded value and of a sent one. A new entry therefore
 * adds its field and its place in the request, and `satisfies` keeps the keys within `Safety`.
 */
const LIMITS = {
  reg_per_ip: 'Аккаунтов с IP/сутки',
  spam_burst: 'Флуд: сообщ. за 10 с',
  spam_repeat: 'Спам: повторов',
  spam_ban_strikes: 'Нарушений до бана',
} satisfies Partial<Record<keyof Safety, string>>;

const files = all(record<BackupFile>({ name: text, size: number, created_at: time }, ['name'], { size: 0, created_at: 0 }));
const bans = all(record<AddressBan>({ ip: text, reason: text, created_at: time }, ['ip'], { reason: '', created_at: 0 }));

const MB = 1_048_576;
/**
 * Exactly 1,048,576 bytes are still shown as "1024 КБ", because the comparison is strict, and
 * 1,572,864 as "1.5 МБ". Anything under half a kilobyte is rounded to "0 КБ".
 */
export const sizeText = (bytes: number): string => (bytes > MB ? `${(bytes / MB).toFixed(1)} МБ` : `${Math.round(bytes / 1024)} КБ`);

const mediaServer = ({ livekit, livekit_installed, limits }: Live): Html =>
  livekit_installed
    ? html`<div class="list">${switchRow('livekit', 'LiveKit для групповых звонков и эфиров', !!livekit, {
        sub: limits && `Сейчас: до ${fmt(limits.call)} в звонке, до ${fmt(limits.stream)} в эфире`,
      })}</div>`
    : html`<p class="note">Медиасервер не установлен. Без него групповой звонок — до 8 человек, голосовая комната — до 20, эфир — до 15 зрителей. Для звонков до 100 человек укажите сервер LiveKit при запуске: <code class="adm-code">MEDIA_URL</code>, <code class="adm-code">MEDIA_KEY</code> и <code class="adm-code">MEDIA_SECRET</code></p>`;

/**
 * The name in `data-id` is all that the download handler gets, and it asks the server for the copy
 * by that name.
 */
const backupRow = ({ name, size, created_at }: BackupFile): Html => html`
  <div class="item">${icon('data', 22)}<span class="grow adm-link">${name}<small>${sizeText(size)} · ${ago(created_at)}</small></span>
    <button type="button" class="icon-btn" data-act="save" data-id="${name}" aria-label="Скачать ${name}">${icon('download', 20)}</button></div>`;

const banRow = ({ ip, reason, created_at }: AddressBan): Html => html`
  <div class="item">${icon('block', 22)}<span class="grow adm-link">${ip}<small>${reason || 'без причины'} · ${ago(created_at)}</small></span>
    <button type="button" class="btn small" data-act="unban" data-id="${ip}" ${namedFor(ip)('Снять')}>Снять</button></div>`;

const none = (words: string): Html => html`<div class="item"><span class="grow">${words}</span></div>`;

/** A typed number. An empty field counts as 0. */
const numberOf = (box: HTMLElement, name: string): number => {
  // Spaces alone count as an empty field. The field must exist in the box.
  const { value } = $<HTMLInputElement>(`[name="${name}"]`, box)!;
  return value.trim() ? rublesOf(value) : 0;
};

function safety(tab: Tab): HTMLElement {
  const { el, body } = block<Safety>(tab, {
    title: 'Защита от накрутки',
    load: () => api.get('/api/admin/security', { signal: tab.signal }),
    draw: (now) => html`
      <div class="card adm-form">
        ${switchRow('captcha', 'Капча при регистрации', !!now.captcha_enabled)}
        ${Object.entries(LIMITS).map(([name, label]) => field(name, label, { value: now[name as keyof typeof LIMITS], inputmode: 'numeric', max: 8 }))}
        <p class="note">За флуд в группах: 1-е нарушение — мут на 1 час, 2-е — на сутки, дальше — автоматическая блокировка.</p>
        <button type="button" class="btn primary" data-act="save">Сохранить</button>
      </div>`,
  });
  onActs(body, {
    // Flips the switch on the page without a request. The new state is sent together with the
    // limits by the save button.
    captcha: (row) => void flip(row),
    save: (button) =>
      void busy(button, async () => {
        // Reads the fields by the same keys they were drawn from, which gives an object such as `{
        // reg_per_ip: 5, spam_burst: 10, … }`.
        const limits = Object.fromEntries(Object.keys(LIMITS).map((name) => [name, numberOf(body, name)]));
        // The switch keeps its state in `aria-checked`, so the form is the only source of the
        // value that is saved.
        const captcha_enabled = $('[data-act="captcha"]', body)!.ariaChecked === 'true' ? 1 : 0;
        await api.post('/api/admin/security', { captcha_enabled, ...limits });
        toast('Сохранено');
      }),
  });
  return el;
}

function fees(tab: Tab): HTMLElement {
  const { el, body } = block<{ content_fee: number }>(tab, {
    title: 'Комиссии платформы',
    load: () => api.get('/api/admin/fees', { signal: tab.signal }),
    draw: ({ content_fee }) => html`
      <div class="card adm-form">
        ${field('content_fee', 'Комиссия с платного контента, %', { value: fmt(content_fee), inputmode: 'decimal', max: 8 })}
        <button type="button" class="btn primary" data-act="save">Сохранить</button>
      </div>`,
  });
  onActs(body, {
    save: (button) =>
      void busy(button, async () => {
        // Waits for the server before the field and the toast change, so an error leaves the typed
        // value as it was.
        await api.post('/api/admin/fees', { content_fee: numberOf(body, 'content_fee') });
        // The empty field was saved as 0, and shows that now.
        $<HTMLInputElement>('input', body)!.value ||= '0';
        toast('Сохранено');
      }),
  });
  return el;
}

function calls(tab: Tab): HTMLElement {
  const { el, body, reload } = block<Live>(tab, {
    title: 'Медиасервер (звонки до 100 человек)',
    load: () => api.get('/api/live/config', { signal: tab.signal }),
    draw: mediaServer,
  });
  onActs(body, {
    // Unlike the captcha switch, this one sends its new state at once.
    livekit: (row) =>
      void flip(row, async (enabled) => {
        try {
          // All flips go through `inTurn` under one name, so quick ones reach the server in the
          // order they were made.
          await inTurn('media server', () => api.post('/api/admin/livekit', { enabled }));
        } catch (error) {
          // The request may have succeeded with its answer lost.
          void reload();
          // Passed on so that `flip` learns of the failure. It also skips the toast below.
          throw error;
        }
        toast(`Сохранено. Новые звонки пойдут через ${enabled ? 'медиасервер' : 'прямые соединения'}`);
      }),
  });
  tab.onNews(reload);
  return el;
}

function copies(tab: Tab): HTMLElement {
  const { signal } = tab;
  // The button that makes a copy is part of the title, so it stays there whatever the list shows.
  const { el, reload } = block<Copies>(tab, {
    title: html`Резервные копии базы<button type="button" class="btn small" data-act="backup">${icon('plus', 18)}Сделать сейчас</button>`,
    load: () => api.get('/api/admin/backups', { signal }),
    draw({ list, keep, keep_own }) {
      // The answer is loaded as it is, and its `list` is checked here, since it is only one part
      // of the object.
      const found = files(list)!;
      return html`
        <div class="list">${found.length ? each(found, backupRow) : none('Копий пока нет')}</div>
        <p class="note">Копия создаётся автоматически раз в сутки, хранятся последние ${keep}. ${!!keep_own && `Сделанные вручную хранятся отдельно, последние ${keep_own}. `}Файлы лежат на сервере, в папке backups рядом с данными.</p>
        <p class="note">Копии зашифрованы. Чтобы восстановить сервис, отдельно сохраните копию файла secrets.key из папки data, без него их не открыть, и папки uploads и botprojects: в них файлы людей и проекты ботов.</p>`;
    },
  });
  // Attached to the whole block and not to its body, because the backup button is in the title.
  onActs(el, {
    backup: (button) =>
      void busy(button, async () => {
        await during('Создаю копию…', () => api.post('/api/admin/backups', {}, { held: true }));
        toast('Резервная копия создана');
        // The new copy appears only through a reload, as the answer to the request isn't used.
        await reload();
      }),
    save: (button) =>
      void busy(button, async () => {
        const { id = '' } = button.dataset;
        // The name is encoded to stay a single part of the path. The saved file gets the plain
        // name.
        download(await fetchBytes(`/api/admin/backups/${encodeURIComponent(id)}`, 'Ошибка загрузки', signal), id);
      }),
  });
  tab.onNews(reload);
  return el;
}

function keptOut(tab: Tab): HTMLElement {
  const { signal } = tab;
  // Kept between drawings, so that a reload updates the rows instead of building a new list.
  let rows: LongList<AddressBan> | undefined;
  const { el, body, reload } = block<AddressBan[]>(tab, {
    title: 'Заблокированные IP',
    load: () => api.get('/api/admin/ipbans', { as: bans, signal }),
    // Draws into the body by itself and returns nothing, because the rows belong to `LongList` and
    // not to a template.
    draw(banned) {
      redraw(
        body,
        html`${!banned.length && html`<div class="list">${none('Нет блокировок')}</div>`}<div class="list" data-keep="bans"></div>`,
      );
      const list = $('[data-keep="bans"]', body)!;
      // The element may be a new one, for instance after the body showed something else. A list
      // tied to the old element would draw its rows outside the page, so it is made again.
      if (rows?.root !== list) rows = new LongList(list, { key: ({ ip }) => ip, row: banRow, signal });
      // With no blocks, the message above stands in a list of its own, and this empty one is
      // hidden.
      list.hidden = !banned.length;
      rows.show(banned);
    },
  });
  onActs(body, {
    unban: (button) =>
      void busy(button, async () => {
        try {
          // An address can contain colons, which are encoded for the path: "::1" becomes
          // "%3A%3A1".
          const { freed } = await api.del<{ freed: number }>(`/api/admin/ipbans/${encodeURIComponent(button.dataset.id!)}`);
          // `freed` counts the accounts that were unblocked along with the address. With 0, the
          // toast doesn't mention accounts.
          toast(freed ? `Бан снят, разблокировано аккаунтов: ${freed}` : 'Бан снят');
        } finally {
          // The block may have been removed by another staff member, or by this request with its answer lost.
          await reload();
        }
      }),
  });
  tab.onNews(reload);
  return el;
}

/** Limits, backups and blocked addresses. */
function system(box: HTMLElement, tab: Tab): void {
  // The order of this array is the order on the page. Whatever was in the box before is replaced.
  box.replaceChildren(...[safety, fees, calls, copies, keptOut].map((part) => part(tab)));
}

export default {
  key: 'sys',
  title: 'Система',
  icon: 'server',
  sub: 'Защита, резервные копии и сервер',
  place: ['Система', 3],
  duty: 'service',
  draw: system,
} satisfies StaffTab;
