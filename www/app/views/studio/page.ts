/*
 * Builds the studio page and joins its parts through one shared `studio` object. That object
 * starts with the bot, the state and a few helpers; the process, the layout and the panels then
 * add their methods, through which they call each other. Key, click and socket handlers follow,
 * then the first choice of tabs and the first load. The page's signal ends the listeners and the
 * timer.
 */
import { bus } from '#core/bus';
import { inTurn } from '#core/wishes';
import { onActs } from '#kit/actions';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { isDesk, push } from '#kit/pages';
import { watchUnsaved } from '#kit/unsaved';
import { logPanel } from './console/log';
import { terminalPanel } from './console/terminal';
import { editorPanel } from './editor';
import { filesPanel } from './files/panel';
import { hostingPanel } from './hosting/panel';
import { studioKeys } from './keys';
import { bottomBar, layout, mobileBar } from './layout';
import { botProcess } from './process';
import { openDevDocs } from './screens';
import './studio.css';
import type { Studio, StudioBot, StudioState } from './studio';

/**
 * Milliseconds between requests for a fresh record while the hosting panel is in front.
 */
const REFRESH = 10_000;

const pageOf = ({ name, username }: StudioBot): HTMLElement =>
  h(html`
    <section class="page ds-pg" aria-label="Студия разработчика">
      <header class="page-head ds-head">
        <button class="icon-btn" data-back aria-label="Назад">${icon('back')}</button>
        ${icon('code', 24, 'ds-sign')}
        <div class="title"><span>${name}</span><small>@${username} · Студия разработчика</small></div>
        <span class="ds-state" role="status"><span>…</span></span>
        <button class="btn small tool" data-act="save" title="Сохранить (Ctrl+S)" aria-label="Сохранить">${icon('check', 20)}<span>Сохранить</span></button>
        <button class="btn small tool" data-act="restart" title="Перезапустить" aria-label="Перезапуск">${icon('refresh', 20)}<span>Перезапуск</span></button>
        <button class="btn small run" data-act="run" aria-label="Запустить">${icon('play', 20)}</button>
        <button class="icon-btn" data-act="more" title="Ещё" aria-label="Ещё">${icon('more')}</button>
      </header>
      ${mobileBar}
      <div class="ds-body">
        <aside class="ds-files" aria-label="Проект"></aside>
        <div class="ds-main"></div>
        <div class="ds-bottom">
          <header>
            ${bottomBar}<button class="icon-btn" data-act="clear" title="Очистить" aria-label="Очистить">${icon('trash', 20)}</button>
          </header>
          <div class="ds-term" data-theme="dark"></div>
          <div class="ds-log"></div>
          <div class="ds-host"></div>
        </div>
      </div>
    </section>`);

/** Loads everything and opens the main file, unless the user has already opened another one. */
async function begin(studio: Studio): Promise<void> {
  const { state } = studio;
  // Started before the record is awaited, so that both load at the same time. Both have to be
  // there before a file opens, because the main file named by the record is looked up in the list.
  const listed = studio.loadFiles();
  const info = await studio.loadInfo();
  if (info) studio.addLogs(info.logs);
  // After a failed load `info` is null; the comparison with `false` then gives no warning.
  if (info?.hosting === false) studio.addLog({ level: 'warn', text: 'Хостинг ботов сейчас выключен администратором' });
  await listed;
  const main = state.files?.find(({ path, dir }) => !dir && path === info?.entry);
  // Meanwhile the user may have opened a file or closed the studio, and neither should be
  // disturbed.
  if (main && !state.cur && !studio.signal.aborted) await studio.openFile(main.path, true);
}

/** Frames lost with the connection are made up for by the record, which contains state and log. */
async function catchUp(studio: Studio): Promise<void> {
  const info = await studio.loadInfo();
  if (info) studio.addLogs(info.logs, true);
}

/** Opens the studio, in which the owner of a bot writes and runs its program. `onChange` runs when it closes. */
export function openDevStudio(bot: StudioBot, onChange?: () => void): void {
  const el = pageOf(bot);
  // `unsaved` needs the signal of this entry and is therefore created after it. The arrow function
  // reads it only when the user wants to leave.
  const entry = push(el, { overList: true, onClose: onChange, mayLeave: () => unsaved.mayLeave() });
  const { signal } = entry;
  const unsaved = watchUnsaved({ question: ['Выйти без сохранения?', 'Есть несохранённые файлы.', 'Выйти'], signal });
  const state: StudioState = {
    info: null,
    files: null,
    entry: '',
    open: [],
    cur: null,
    mobile: isDesk() ? 'code' : 'files',
    bottom: 'term',
  };

  // The cast covers an object that is still incomplete: the methods of the parts arrive with
  // `Object.assign` below and can't be called before that.
  const studio = {
    bot,
    state,
    entry,
    signal,
    of: (path) => `/api/mybots/${bot.id}/${path}`,
    // This queue has a different key from the one in `hostRecord`. Creating a template sends a
    // record change from inside this queue, and with a shared key it would wait for itself.
    inTurn: (send) => inTurn(`project ${bot.id}`, send),
    tabsChanged() {
      // One dirty tab is enough for the question before leaving.
      unsaved.note(state.open.some(({ dirty }) => dirty));
      studio.paintTree();
    },
    docs: () => void openDevDocs(),
  } as Studio;
  // `acts` belongs to the header's buttons and stays out of the studio object; the rest become its
  // methods.
  const { acts, ...process } = botProcess(studio);
  const part = (name: string) => $(`.ds-${name}`, el)!;
  // All the arguments are evaluated before anything is copied. While being set up, a part may
  // therefore keep `studio` for later, but can't yet use the methods of another part in this call.
  Object.assign(
    studio,
    layout(studio),
    process,
    filesPanel(studio, part('files')),
    editorPanel(studio, part('main')),
    terminalPanel(studio, part('term')),
    logPanel(studio, part('log')),
    hostingPanel(studio, part('host')),
  );

  // One button serves two panels: it clears the log if that is in front, otherwise the terminal.
  onActs(el, { ...acts, clear: () => (studio.front() === 'logs' ? studio.clearLog() : studio.clearTerminal()) }, { signal });
  studioKeys(studio);
  bus.on('ws:bothost:log', ({ bot_id, ...line }) => bot_id === bot.id && studio.addLog(line), { signal });
  bus.on('resync', () => void catchUp(studio), { signal });
  const refresh = setInterval(() => studio.front() === 'host' && void studio.loadInfo(), REFRESH);
  // `setInterval` takes no signal, so without this the requests would go on after the studio has
  // closed.
  signal.addEventListener('abort', () => clearInterval(refresh));

  // `setMobile` passes only bottom panels on to `setBottom`, and the first mobile panel is `code`
  // or `files`. The bottom bar therefore needs a first choice of its own.
  studio.setBottom('term');
  studio.setMobile(state.mobile);
  void begin(studio);
}
