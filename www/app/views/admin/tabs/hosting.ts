/*
 * Draws the staff tab for bots that the server runs: totals, a form of limits, and a filterable
 * list of projects with a menu for each. `hosting` loads one `HostingState`, builds the page once
 * and then keeps the newest answer in `state`, from which `draw` refreshes the changing parts.
 * Answers to later requests pass through `take`, whether they come from news, from the repeated
 * look at unsettled bots or from a change made here. `look` and `change` share one `latest`
 * counter, so an older answer can't overwrite a newer one. The first `draw` has to wait until the
 * counter and `stopLooking` exist.
 */
import { pluralForm } from '#common/format';
import { fmt, rublesOf } from '#common/money';
import { own } from '#common/own';
import type { HostedProject, HostingLimits, HostingLog, HostingState } from '#common/records/admin';
import { api } from '#core/api';
import { after, ignore, latest } from '#core/async';
import { inTurn } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { choices } from '#kit/choices';
import { confirmDlg } from '#kit/dialog';
import { bindForm, field, type Values } from '#kit/form';
import { $, fill, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { stillWanted } from '#kit/pages';
import { switchRow } from '#kit/rows';
import { actionSheet, sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { openUser } from '#screens';
import { toned } from '../requests';
import type { StaffTab, Tab } from '../tab';
import type { Tone } from '../tables';
import '../hosting.css';

const PATH = '/api/admin/bothost';
const MB = 1_048_576;

/**
 * Below one megabyte the size is rounded to whole kilobytes, above it to one decimal: 1 572 864
 * bytes give "1.5 МБ", and 500 bytes give "0 КБ". A missing size counts as 0.
 */
export const bytesText = (bytes = 0): string => (bytes < MB ? `${Math.round(bytes / 1024)} КБ` : `${(bytes / MB).toFixed(1)} МБ`);

export function uptimeText(ms = 0): string {
  // The total is rounded before it is split, so the minutes part can't come out as 60: 3 599 000
  // ms round to 60 minutes and give "1 ч 0 м", and 5 400 000 ms give "1 ч 30 м".
  const minutes = Math.round(ms / 60_000);
  return minutes < 60 ? `${minutes} м` : `${Math.floor(minutes / 60)} ч ${minutes % 60} м`;
}

/**
 * The label for a status that `STATUSES` doesn't list. It has no tone.
 */
const STOPPED: [label: string, tone?: Tone] = ['остановлен'];
const STATUSES: Record<string, [label: string, tone?: Tone]> = {
  running: ['работает', 'ok'],
  starting: ['запуск', 'wait'],
  error: ['ошибка', 'bad'],
};

/**
 * The keys are at once the names of the form fields and the names in the request. `NAMES` takes
 * its order from here, and so do the fields on the page.
 */
const LIMITS: Record<keyof HostingLimits, string> = {
  max: 'Процессов на сервере',
  mem_mb: 'Память на бота, МБ',
  quota_mb: 'Место на проект, МБ',
  fetch_min: 'Запросов в интернет / мин',
  cpu_pct: 'Процессор на бота, %',
};
const NAMES = Object.keys(LIMITS) as (keyof HostingLimits)[];
/**
 * `||` replaces 0 as well as a missing value, so a processor limit of 0 is shown as 35. The other
 * limits fall back to 0.
 */
const limitOf = (settings: Partial<HostingLimits>, name: keyof HostingLimits): number => settings[name] || (name === 'cpu_pct' ? 35 : 0);

/**
 * The keys become the `data-value` of the chips, and `draw` looks the predicate up by the chosen
 * key. "off" tests `enabled` while "run" and "err" test `status`, so a disabled project whose
 * status is "error" appears under both "err" and "off".
 */
const FILTERS: Record<string, [label: string, fits: (project: HostedProject) => boolean]> = {
  all: ['Все', () => true],
  run: ['Работают', ({ status }) => status === 'running'],
  err: ['С ошибкой', ({ status }) => status === 'error'],
  off: ['Выключены', ({ enabled }) => !enabled],
};

const figure = (sign: IconName, value: string, label: string, cls = ''): Html =>
  html`<div class="${cls}">${icon(sign, 22)}<b>${value}</b>${label}</div>`;

function figures({ running, disk, isolated_net, projects }: HostingState): Html {
  const failed = projects.filter(({ status }) => status === 'error').length;
  // A project without a memory figure adds 0, which keeps the sum from turning into `NaN`.
  const memory = projects.reduce((sum, { mem }) => sum + (mem || 0), 0);
  return html`
    ${figure('bolt', fmt(running), `${pluralForm(running, 'процесс', 'процесса', 'процессов')} работает`)}${figure('code', fmt(projects.length), `${pluralForm(projects.length, 'проект', 'проекта', 'проектов')} ботов`)}
    ${figure('data', bytesText(disk), 'занято на диске')}${figure('server', bytesText(memory), 'памяти у ботов')}
    ${figure('flag', fmt(failed), 'с ошибкой', failed ? '' : 'adm-well')}${figure('shield', isolated_net ? 'полная' : 'базовая', 'изоляция сети')}`;
}

function projectRow({ name, username, owner, entry, status, uptime, mem, disk, updates, http, error }: HostedProject): Html {
  const [label, tone] = own(STATUSES, status) ?? STOPPED;
  // Built for each project but inserted only while the status is "running". Disk use stands
  // outside it and is shown in any status.
  const running = html`${icon('clock', 14)}${uptimeText(uptime)} · ${icon('server', 14)}${bytesText(mem)} · ${fmt(updates)} обн. · ${fmt(http)} HTTP · `;
  return html`
    <button type="button" class="item">
      <span class="grow">
        <span class="line"><b class="name">${name}</b>${toned(tone, label)}</span>
        <small>@${username} · владелец ${owner?.username ? `@${owner.username}` : '—'} · ${entry}</small>
        <small class="adm-load">${status === 'running' && running}${icon('data', 14)}${bytesText(disk)}${
          status === 'error' && !!error && html` · <span class="adm-fault">${error.slice(0, 80)}</span>`
        }</small>
      </span>${icon('chevron', 20)}
    </button>`;
}

async function openLog({ bot_id, username }: HostedProject, signal: AbortSignal): Promise<void> {
  // Taken before the request, so that the check after it can tell whether the log is still the
  // thing the user waits for.
  const wanted = stillWanted();
  const { logs } = await api.post<HostingLog>(`${PATH}/${bot_id}/logs`, {}, { signal });
  // Both can change during the request: the user may have moved on to something else, or the tab
  // may have closed. In either case no sheet may open over the new view.
  if (!wanted() || signal.aborted) return;
  // A line without a time gets no prefix, not the time of the year 1970.
  const time = (t?: number) => (t ? `${new Date(t).toLocaleTimeString('ru-RU')} ` : '');
  const { body } = sheet({
    title: `Журнал @${username}`,
    full: true,
    body: logs.length
      ? html`<div class="adm-log" tabindex="0">${logs.map(({ level = '', t, text }) => html`<p class="${level}">${time(t)}${text}</p>`)}</div>`
      : html`<p class="note">Журнал пуст</p>`,
  });
  // The newest lines are at the end.
  requestAnimationFrame(() => body.scrollTo(0, body.scrollHeight));
}

/** The bots that the service runs, and their limits. */
async function hosting(box: HTMLElement, { signal, onNews }: Tab): Promise<void> {
  let state = await api.get<HostingState>(PATH, { signal });
  if (signal.aborted) return;
  fill(
    box,
    html`
      <div class="adm-figures"></div>
      <div class="adm-two">
        <section>
          <h2 class="section"><span>Лимиты</span><small>для каждого бота</small></h2>
          <form class="card adm-form">
            ${switchRow('enabled', html`<b>Хостинг включён</b>`, state.enabled, { sub: 'Выключение остановит все скрипты' })}
            ${NAMES.map((name) => field(name, LIMITS[name], { value: limitOf(state.settings, name), inputmode: 'numeric' }))}
            <button class="btn primary">Сохранить лимиты</button>
          </form>
        </section>
        <section>
          <h2 class="section">Как это работает</h2>
          <div class="card adm-how">
            <p>Каждый бот — отдельный процесс-песочница Node.js без доступа к файлам сервера и программам. Сеть — только через сервер (внутренние адреса запрещены). Сайты ботов открываются по адресу <code>/b/логин_бота/</code> в изолированной «песочнице» браузера.</p>
            <p>Проекты лежат в <code>data/botprojects</code> и попадают в резервные копии вместе с папкой data.</p>
          </div>
        </section>
      </div>
      <h2 class="section"><span>Проекты</span><span class="adm-count"></span></h2>
      <div class="chips" role="radiogroup" aria-label="Какие проекты">${Object.entries(FILTERS).map(
        ([value, [label]]) =>
          html`<button type="button" class="chip" role="radio" data-value="${value}" aria-checked="${value === 'all'}">${label}</button>`,
      )}</div>
      <div class="list"></div>`,
  );
  const form = $<HTMLFormElement>('form', box)!;
  // The list has to stay the last element of the template above, since it is found by its
  // position.
  const rows = box.lastElementChild as HTMLElement;
  // The arrow function matters: `draw` is a `const` declared further down, and naming it directly
  // here would throw before it is initialised.
  const filter = choices($('.chips', box)!, () => draw());
  const projects = new LongList<HostedProject>(rows, {
    key: ({ bot_id }) => bot_id,
    row: projectRow,
    acts: { open: (project) => menu(project) },
    height: 84,
    signal,
  });

  const draw = () => {
    fill($('.adm-figures', box)!, figures(state));
    // The switch follows `state` alone. A click doesn't flip it; the answer of the service does,
    // through this line.
    $('[role="switch"]', form)!.ariaChecked = String(state.enabled);
    const shown = state.projects.filter(FILTERS[filter.value ?? 'all'][1]);
    $('.adm-count', box)!.textContent = fmt(shown.length);
    projects.show(shown);
    // The note goes into the element that the list also uses, so it is written after `show`.
    if (!shown.length) fill(rows, html`<div class="item"><span class="grow">Нет проектов</span></div>`);
    showLimits(state.settings);
    // Cancels the look planned by the previous `draw`. Otherwise each redraw, even one caused by a
    // filter chip, would add another timer.
    stopLooking();
    // The service sends no frame when a start has succeeded or failed, so the state is requested again. Waiting bots start one
    // after another.
    const isFree = state.enabled && state.running < state.settings.max;
    // With a limit of 10 and 9 running, an enabled bot that isn't running may still take the free
    // place, so the tab keeps looking. With 10 running, only bots that are "starting" are a reason
    // to look again.
    const isUnsure = ({ status, enabled }: HostedProject) => status === 'starting' || (isFree && enabled && status !== 'running');
    // A successful look redraws and so plans the next one if it is still needed. A failed look
    // redraws the old state for the same purpose, unless the tab has closed.
    if (state.projects.some(isUnsure)) stopLooking = after(2000, () => void look().catch(() => !signal.aborted && draw()), signal);
  };
  /** Updates the fields, except for those that are being edited. */
  const showLimits = (settings: HostingLimits, sent?: Values) => {
    for (const name of NAMES) {
      const input = form.elements.namedItem(name) as HTMLInputElement;
      // A field equal to its default is untouched. After saving, a field that still holds the sent
      // text is updated too: if 20 was sent and 25 typed meanwhile, 25 stays. Setting the default
      // together with the value marks the field as untouched again.
      if (input.value === input.defaultValue || input.value.trim() === sent?.[name])
        input.value = input.defaultValue = String(limitOf(settings, name));
    }
  };

  // Starting any request, a look or a change, makes the answers of those before it outdated.
  const begin = latest();
  let stopLooking = () => {};
  const take = (answer: HostingState) => {
    state = answer;
    if (!signal.aborted) draw();
  };
  const look = async () => {
    const current = begin();
    const answer = await api.get<HostingState>(PATH, { signal });
    if (current()) take(answer);
  };
  onNews(look);
  draw();
  /** Sends a change, whose answer has the whole new state. Answers to earlier requests are dropped. */
  const change = async (path: string, body: object): Promise<HostingState> => {
    const current = begin();
    try {
      // Sent without the tab's signal, so closing the tab doesn't cancel a change that is under
      // way.
      const answer = await api.post<HostingState>(path, body);
      // If a newer request has started meanwhile, this answer may be older than what that one
      // brings. It is dropped and the state is read afresh.
      if (current()) take(answer);
      else look().catch(showError);
      // Returned even when it wasn't drawn, because the callers take the accepted limits or the
      // new switch position from it.
      return answer;
    } catch (error) {
      // The change may have been made after all, by this request or by another staff member.
      look().catch(ignore);
      // Passed on so that the caller stops before its message of success.
      throw error;
    }
  };

  const menu = async (project: HostedProject) => {
    const { bot_id, username, owner } = project;
    // `stillWanted` drops a log that was requested before and arrives now.
    stillWanted();
    const act = async (name: string, said: string) => {
      // The key holds the bot's id, so a change waits for others to the same bot and not for those
      // to different bots.
      await inTurn(`hosted bot ${bot_id}`, () => change(`${PATH}/${bot_id}/${name}`, {}));
      toast(said);
    };
    const stop = async () => {
      const text = 'Владелец увидит в журнале, что бот остановлен администратором.';
      if (await confirmDlg('Остановить бота?', text, 'Остановить', true)) await act('stop', 'Остановлен');
    };
    // Each entry carries a function as its value, and the sheet returns the chosen one. The entry
    // for the owner is left out when the owner has no id.
    const chosen = await actionSheet<() => unknown>(
      [
        { label: 'Журнал', icon: 'data', value: () => openLog(project, signal) },
        { label: 'Перезапустить', icon: 'refresh', value: () => act('restart', 'Перезапущен') },
        { label: 'Остановить', icon: 'stop', danger: true, value: stop },
        { label: 'Профиль бота', icon: 'bot', value: () => openUser(bot_id) },
        !!owner?.id && { label: 'Владелец', icon: 'user', value: () => openUser(owner.id) },
      ],
      `@${username}`,
    );
    // Nothing is chosen if the sheet was closed, hence the optional call.
    await chosen?.();
  };

  onActs(form, {
    async enabled(button) {
      const enabled = !state.enabled;
      // Only switching off asks first, since it stops the scripts of all bots. A refusal leaves
      // the switch as it was, because nothing has been changed yet.
      if (!enabled && !(await confirmDlg('Выключить хостинг?', 'Все скрипты ботов будут остановлены.', 'Выключить', true))) return;
      await busy(button, async () => {
        const answer = await change(PATH, { enabled });
        toast(answer.enabled ? 'Хостинг включён' : 'Хостинг выключен');
      });
    },
  });
  bindForm(form, {
    async submit(values) {
      // All limits go in one request, including those that weren't edited. The `enabled` switch is
      // sent separately by its own action.
      const { settings } = await change(PATH, Object.fromEntries(NAMES.map((name) => [name, rublesOf(values[name])])));
      // `change` has usually drawn already, but that pass leaves edited fields alone. This one
      // knows what was sent and can replace it with the values the service accepted.
      showLimits(settings, values);
      toast('Лимиты сохранены');
    },
  });
}

export default {
  key: 'host',
  title: 'Хостинг ботов',
  icon: 'code',
  sub: 'Проекты ботов на сервере: процессы, память, диск и лимиты',
  place: ['Система', 1],
  duty: 'service',
  draw: hosting,
} satisfies StaffTab;
