import { ago } from '#common/format';
import { fmt, rublesOf } from '#common/money';
import type { AddressBan, BackupFile } from '#common/records/admin';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { fetchBytes } from '#core/net/rawfile';
import { all, number, record, text, time } from '#core/records';
import { inTurn } from '#core/wishes';
import { type Act, busy, onActs, showError } from '#kit/actions';
import { during } from '#kit/during';
import { field } from '#kit/form';
import { $, each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { download } from '#kit/outside';
import { redraw } from '#kit/redraw';
import { flip, namedFor, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import type { Tab } from '../panel';

interface Safety {
  captcha_enabled: boolean | number;
  reg_per_ip: number;
  spam_burst: number;
  spam_repeat: number;
  spam_ban_strikes: number;
}

interface Everything {
  security: Safety;
  backups: { list: BackupFile[]; keep: number };
  bans: AddressBan[];
  fees: { content_fee: number };
  live: { livekit?: boolean; livekit_installed?: boolean; limits?: { call: number; stream: number } };
}

const LIMITS = {
  reg_per_ip: 'Аккаунтов с IP/сутки',
  spam_burst: 'Флуд: сообщ. за 10 с',
  spam_repeat: 'Спам: повторов',
  spam_ban_strikes: 'Нарушений до бана',
} satisfies Partial<Record<keyof Safety, string>>;

const files = all(record<BackupFile>({ name: text, size: number, created_at: time }, ['name'], { size: 0, created_at: 0 }));
const bans = all(record<AddressBan>({ ip: text, reason: text, created_at: time }, ['ip'], { reason: '', created_at: 0 }));

const MB = 1_048_576;
export const sizeText = (bytes: number): string => (bytes > MB ? `${(bytes / MB).toFixed(1)} МБ` : `${Math.round(bytes / 1024)} КБ`);

const mediaServer = ({ livekit, livekit_installed, limits }: Everything['live']): Html =>
  livekit_installed
    ? html`<div class="list">${switchRow('livekit', 'LiveKit для групповых звонков и эфиров', !!livekit, {
        sub: limits && `Сейчас: до ${fmt(limits.call)} в звонке, до ${fmt(limits.stream)} в эфире`,
      })}</div>`
    : html`<p class="note">Медиасервер не установлен. Без него групповой звонок — до 8 человек, голосовая комната — до 20, эфир — до 15 зрителей. Для звонков до 100 человек укажите сервер LiveKit при запуске: <code class="adm-code">MEDIA_URL</code>, <code class="adm-code">MEDIA_KEY</code> и <code class="adm-code">MEDIA_SECRET</code></p>`;

const backupRow = ({ name, size, created_at }: BackupFile): Html => html`
  <div class="item">${icon('data', 22)}<span class="grow adm-link">${name}<small>${sizeText(size)} · ${ago(created_at)}</small></span>
    <button type="button" class="icon-btn" data-act="save" data-id="${name}" aria-label="Скачать ${name}">${icon('download', 20)}</button></div>`;

const banRow = ({ ip, reason, created_at }: AddressBan): Html => html`
  <div class="item">${icon('block', 22)}<span class="grow adm-link">${ip}<small>${reason || 'без причины'} · ${ago(created_at)}</small></span>
    <button type="button" class="btn small" data-act="unban" data-id="${ip}" ${namedFor(ip)('Снять')}>Снять</button></div>`;

const none = (words: string): Html => html`<div class="item"><span class="grow">${words}</span></div>`;

/** What is being filled in stays when a copy is made or a ban lifted meanwhile. */
const content = ({ security, backups, bans, fees, live }: Everything): Html => html`
  <h2 class="section">Защита от накрутки</h2>
  <div class="card adm-form" data-keep="security">
    ${switchRow('captcha', 'Капча при регистрации', !!security.captcha_enabled)}
    ${Object.entries(LIMITS).map(([name, label]) => field(name, label, { value: security[name as keyof typeof LIMITS], inputmode: 'numeric', max: 8 }))}
    <p class="note">За флуд в группах: 1-е нарушение — мут на 1 час, 2-е — на сутки, дальше — автоматическая блокировка.</p>
    <button type="button" class="btn primary" data-act="safety">Сохранить</button>
  </div>
  <h2 class="section">Комиссии платформы</h2>
  <div class="card adm-form" data-keep="fees">
    ${field('content_fee', 'Комиссия с платного контента, %', { value: fmt(fees.content_fee), inputmode: 'decimal', max: 8 })}
    <button type="button" class="btn primary" data-act="fee">Сохранить</button>
  </div>
  <h2 class="section">Медиасервер (звонки до 100 человек)</h2>
  ${mediaServer(live)}
  <h2 class="section">Резервные копии базы<button type="button" class="btn small" data-act="backup">${icon('plus', 18)}Сделать сейчас</button></h2>
  <div class="list">${backups.list.length ? each(backups.list, backupRow) : none('Копий пока нет')}</div>
  <p class="note">Копия создаётся автоматически раз в сутки, хранятся последние ${backups.keep}. Файлы лежат на сервере, в папке backups рядом с данными.</p>
  <p class="note">Копии зашифрованы. Чтобы восстановить сервис, отдельно сохраните из папки data файл secrets.key, без него копию не открыть, и папки uploads и botprojects: в них файлы людей и проекты ботов.</p>
  <h2 class="section">Заблокированные IP</h2>
  ${!bans.length && html`<div class="list">${none('Нет блокировок')}</div>`}
  <div class="list" data-keep="bans"></div>`;

/** What keeps the service safe: limits, copies, addresses that are kept out. */
export default async function system(box: HTMLElement, { signal, onNews }: Tab): Promise<void> {
  let keptOut: LongList<AddressBan> | undefined;
  const load = async () => {
    const [security, backups, banned, fees, live] = await Promise.all([
      api.get<Safety>('/api/admin/security', { signal }),
      api.get<Everything['backups']>('/api/admin/backups', { signal }),
      api.get('/api/admin/ipbans', { as: bans, signal }),
      api.get<Everything['fees']>('/api/admin/fees', { signal }),
      api.get<Everything['live']>('/api/live/config', { signal }),
    ]);
    if (signal.aborted) return;
    redraw(box, content({ security, backups: { ...backups, list: files(backups.list)! }, bans: banned, fees, live }));
    keptOut ??= new LongList($('[data-keep="bans"]', box)!, { key: ({ ip }) => ip, row: banRow, signal });
    keptOut.root.hidden = !banned.length;
    keptOut.show(banned);
  };
  await load();
  onNews(() => load().catch(showError));

  const numberOf = (name: string): number => {
    const { value } = $<HTMLInputElement>(`[name="${name}"]`, box)!;
    return value.trim() ? rublesOf(value) : 0;
  };
  const acts: Record<string, (element: HTMLElement) => Promise<unknown>> = {
    async safety() {
      const limits = Object.fromEntries(Object.keys(LIMITS).map((name) => [name, numberOf(name)]));
      await api.post('/api/admin/security', { captcha_enabled: $('[data-act="captcha"]', box)!.ariaChecked === 'true' ? 1 : 0, ...limits });
      toast('Сохранено');
    },
    async fee() {
      const input = $<HTMLInputElement>('[name="content_fee"]', box)!;
      await api.post('/api/admin/fees', { content_fee: numberOf('content_fee') });
      // An emptied field takes nothing: that is to be seen.
      input.value ||= '0';
      toast('Сохранено');
    },
    async backup() {
      await during('Создаю копию…', () => api.post('/api/admin/backups', {}, { held: true }));
      toast('Резервная копия создана');
      await load();
    },
    async save({ dataset: { id = '' } }) {
      download(await fetchBytes(`/api/admin/backups/${encodeURIComponent(id)}`, 'Ошибка загрузки', signal), id);
    },
    async unban({ dataset: { id = '' } }) {
      try {
        const { freed } = await api.del<{ freed: number }>(`/api/admin/ipbans/${encodeURIComponent(id)}`);
        toast(freed ? `Бан снят, разблокировано аккаунтов: ${freed}` : 'Бан снят');
      } finally {
        // Refused, it has been lifted by somebody else; without an answer, perhaps by this one.
        await load();
      }
    },
  };
  onActs(
    box,
    {
      ...Object.fromEntries(
        Object.entries(acts).map(([name, act]): [string, Act] => [name, (element) => void busy(element, () => act(element))]),
      ),
      captcha: (row) => void flip(row),
      livekit: (row) =>
        void flip(row, async (enabled) => {
          try {
            await inTurn('media server', () => api.post('/api/admin/livekit', { enabled }));
          } catch (error) {
            // Without an answer, it may have been done all the same.
            load().catch(ignore);
            throw error;
          }
          toast(`Сохранено. Новые звонки пойдут через ${enabled ? 'медиасервер' : 'прямые соединения'}`);
        }),
    },
    { signal },
  );
}
