/*
 * Edits, saves and runs the single script of a bot, with line numbers beside the text and the log
 * below it. The textarea holds the working text, `record` the last known state of the bot, and
 * `begunFrom` the version that the text is based on. A normal save sends this version along, so
 * that the service can refuse a text based on outdated code. Text from the record or a file enters
 * through `write`, which also updates the line numbers and the unsaved mark.
 */
import { quoted } from '#common/format';
import type { BotHostInfo } from '#common/records/studio';
import { hostLook, hostWords } from '#components/hoststatus';
import { ApiError } from '#core/api';
import { bus } from '#core/bus';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { pickFiles } from '#kit/files';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { letterOf } from '#kit/keys';
import { page } from '#kit/pages';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { watchUnsaved } from '#kit/unsaved';
import { logLines } from '../console/lines';
import { whoseText } from '../editor/whose';
import { hostRecord, isAlive } from '../hostrecord';
import type { StudioBot } from '../studio';
import './script.css';

/**
 * In bytes, like `File.size`: 1,572,864.
 */
const MOST = 1.5 * 1024 * 1024;

const BODY = html`
  <div class="ds-script">
    <div class="ds-script-bar">
      <span class="ds-state" role="status"><span>…</span></span>
      <button class="btn small" data-act="file">Файл</button><button class="btn small" data-act="sample">Пример</button>
      <button class="btn small" data-act="save" title="Сохранить (Ctrl+S)">Сохранить</button>
      <button class="btn small primary" data-act="run">Запустить</button>
    </div>
    <div class="ds-script-code">
      <pre aria-hidden="true">1</pre>
      <textarea wrap="off" spellcheck="false" autocapitalize="off" autocomplete="off" autocorrect="off" aria-label="Код"></textarea>
    </div>
    <section class="ds-log" aria-label="Журнал">
      <header><span class="grow">Журнал</span><button class="icon-btn" data-act="clear" title="Очистить" aria-label="Очистить журнал">${icon('trash', 20)}</button></header>
      <div></div>
    </section>
  </div>`;

/** The editor for a bot with a single file. `onChange` runs when it closes. No screen opens this: the studio handles those bots, too. */
export function openScript(bot: StudioBot, onChange?: () => void): void {
  const body = h(BODY);
  const entry = page({
    title: `Скрипт · ${bot.name}`,
    body,
    cls: 'ds-script-page',
    onClose: onChange,
    // `unsaved` is created after the page, whose signal it needs; this function reads it only when
    // the user leaves.
    mayLeave: () => unsaved.mayLeave(),
  });
  const { signal } = entry;
  const unsaved = watchUnsaved({ question: ['Выйти без сохранения?', 'Скрипт не сохранён.', 'Выйти'], signal });
  const field = $<HTMLTextAreaElement>('textarea', body)!;
  const numbers = $('pre', body)!;
  const log = logLines($('.ds-log > div', body)!, 300);

  // Runs on every input, so the column is rebuilt only when the number of lines differs. The empty
  // line after a final break counts: "a\nb\n" has three lines, and an empty field has one.
  const count = () => {
    const lines = field.value.split('\n').length;
    if (numbers.textContent!.split('\n').length !== lines) numbers.textContent = Array.from({ length: lines }, (_, i) => i + 1).join('\n');
  };
  // Setting `value` from code fires no `input` event, so the line numbers and the unsaved mark
  // have to be updated here.
  const write = (text: string, isChange: boolean) => {
    field.value = text;
    count();
    unsaved.note(isChange);
  };
  // Asks only if the editor contains more than white space.
  const mayReplace = async (title: string, text: string, button: string) => !field.value.trim() || confirmDlg(title, text, button);

  // Runs for every new record, including status changes, and leaves the textarea alone, so the
  // user's typing isn't overwritten.
  const show = () => {
    const info = record.info!;
    const state = $('.ds-state', body)!;
    state.style.setProperty('--c', hostLook(info.status)[1]);
    state.classList.toggle('on', info.status === 'running');
    state.firstElementChild!.textContent = hostWords(info, 60);
    const alive = isAlive(info.status);
    const run = $('[data-act="run"]', body)!;
    run.classList.toggle('primary', !alive);
    fill(run, html`${alive ? 'Остановить' : 'Запустить'}`);
  };
  const record = hostRecord(bot.id, { show, signal });

  /** The version on which the text in the editor is based. */
  let begunFrom = '';
  // Text and version are taken from the same record, because the next save sends them together. A
  // bot without code starts with the template, which doesn't count as a change.
  const take = (info: BotHostInfo) => {
    write(info.code || info.template, false);
    begunFrom = info.version;
  };
  // After a conflict the user decides: `mine` sends the text again without a version, `other` puts
  // the stored code in the editor, and any other answer leaves the text as it is. Errors other
  // than a 409 go to the caller.
  const save = async (overwrite = false): Promise<void> => {
    // Called only if this very request succeeds; the repeated save after a conflict gets its own.
    const settle = unsaved.saving();
    try {
      // Spreading `false` adds no property, so a save that overwrites carries no version at all.
      const sent = { code: field.value, ...(!overwrite && { version: begunFrom }) };
      // The answer's version becomes the base of the next save. With the old one, the user's own
      // save would look like somebody else's change.
      begunFrom = (await record.change('script', sent, 'PUT')).version;
    } catch (error) {
      if (!(error instanceof ApiError && error.status === 409)) throw error;
      const choice = await whoseText(record.info?.entry || 'main.js');
      if (choice === 'other') take(await record.load());
      return choice === 'mine' ? save(true) : undefined;
    }
    settle();
    toast('Скрипт сохранён');
  };
  const start = async () => {
    // Text equal to the stored code isn't sent again. A bot without stored code always gets a save
    // first, which turns the template in the editor into its script.
    if (!record.info!.code || field.value !== record.info!.code) await save().catch(showError);
    await record.start(log);
  };
  // The file only goes into the editor, marked as unsaved; the service gets it with the next save
  // or start.
  const load = async () => {
    const [file] = await pickFiles('.js,.mjs,.cjs,.txt,text/javascript,application/javascript');
    if (!file) return;
    // The size is known without reading the file, so one that is too large is refused before its
    // text is loaded.
    if (file.size > MOST) return void toast('Файл больше 1,5 МБ — уменьшите скрипт');
    if (!(await mayReplace('Загрузить файл?', `Код в редакторе заменится содержимым ${quoted(file.name)}.`, 'Загрузить'))) return;
    write(await file.text(), true);
    // Rounded up, so a file of 100 bytes shows as 1 КБ and not as 0.
    const size = Math.ceil(file.size / 1024);
    log.add({ text: `📄 Загружен файл ${file.name} (${size} КБ). Нажмите «Сохранить» или «Запустить».` });
  };
  const sample = async () => {
    // The sample is part of the record, so the button does nothing until that has loaded.
    if (!record.info || !(await mayReplace('Вставить пример?', 'Текущий код будет заменён примером.', 'Вставить'))) return;
    write(record.info.template, true);
  };
  // Kept in a variable because the keyboard shortcut shows its progress on this button, too.
  const saveButton = $('[data-act="save"]', body);

  onActs(
    body,
    {
      file: () => load(),
      sample: () => sample(),
      save: () => void busy(saveButton, () => save()),
      run(button) {
        // `start` compares the text with the record and can't run without one.
        if (!record.info) return;
        void busy(button, async () => {
          await (isAlive(record.info?.status) ? record.change('script/stop') : start());
          haptic();
        });
      },
      clear: log.clear,
    },
    { signal },
  );
  field.addEventListener('input', () => {
    count();
    // Compared with the stored code, so typing back to exactly that text removes the unsaved mark.
    unsaved.note(field.value !== record.info?.code);
  });
  // The numbers are a separate element and have to follow the scrolling of the text.
  field.addEventListener('scroll', () => numbers.scrollTo(0, field.scrollTop), { passive: true });
  field.addEventListener('keydown', (event) => {
    const isSave = (event.ctrlKey || event.metaKey) && letterOf(event) === 's';
    // Tab would otherwise move the focus out of the editor; here it inserts two spaces. All other
    // keys keep their normal effect.
    if (!isSave && event.key !== 'Tab') return;
    event.preventDefault();
    if (isSave) void busy(saveButton, () => save());
    // With `execCommand`, the browser can undo the change.
    else document.execCommand('insertText', false, '  ');
  });
  // Lines of other bots are ignored, and `bot_id` is left out of what the log receives.
  bus.on('ws:bothost:log', ({ bot_id, ...line }) => bot_id === bot.id && log.add(line), { signal });
  // Only the log is taken from this record. The text and `begunFrom` stay, so code changed
  // elsewhere comes to light as a conflict at the next save.
  bus.on('resync', () => void record.load().then(({ logs }) => log.addAll(logs, true), showError), { signal });

  const begin = async () => {
    const info = await record.load();
    // The page may have been closed while the record was loading.
    if (signal.aborted) return;
    // Text typed meanwhile stays.
    if (!field.value) take(info);
    log.addAll(info.logs);
    if (info.hosting === false) log.add({ level: 'warn', text: 'Хостинг ботов сейчас выключен администратором' });
  };
  begin().catch(showError);
}
