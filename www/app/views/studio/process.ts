/*
 * Keeps the page header in step with the bot's process and supplies the actions of its buttons.
 * Each new record passes through `show`, which shares it as `state.info` and redraws the status
 * and the run button. Starting and restarting both save all files first, so a rejected save keeps
 * the program from being started.
 */
import { hostLook, hostWords } from '#components/hoststatus';
import { busy, showError } from '#kit/actions';
import { $, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openOutside } from '#kit/outside';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { hostRecord, isAlive } from './hostrecord';
import type { Process, Studio } from './studio';

/** The state of the bot's process and the buttons beside it. */
export function botProcess(studio: Studio): Process & { acts: Record<'run' | 'save' | 'restart' | 'more', () => void> } {
  const { bot, state, signal } = studio;
  const button = (act: string) => $(`[data-act="${act}"]`, studio.entry.el)!;

  const show = () => {
    // `hostRecord` calls this only once it holds a record, and by then `record` below has been
    // assigned.
    const info = record.info!;
    state.info = info;
    const pill = $('.ds-state', studio.entry.el)!;
    pill.style.setProperty('--c', hostLook(info.status)[1]);
    pill.classList.toggle('on', info.status === 'running');
    // The tooltip gets the words without a limit, the header itself at most 70.
    pill.title = hostWords(info, Number.POSITIVE_INFINITY);
    pill.firstElementChild!.textContent = hostWords(info, 70);

    const alive = isAlive(info.status);
    const run = button('run');
    run.classList.toggle('stop', alive);
    run.classList.toggle('primary', !alive);
    // The button now has visible text. The label from the page's markup would override it for
    // screen readers and still say "Запустить" on a button that stops the bot.
    run.removeAttribute('aria-label');
    fill(run, html`${icon(alive ? 'stop' : 'play', 20)}${alive ? 'Остановить' : 'Запустить'}`);
    // If the hosting panel is out of sight, it is painted when its tab is opened.
    if (studio.front() === 'host') studio.paintHost();
  };
  const record = hostRecord(bot.id, { show, signal });

  const start = async () => {
    await studio.saveAll();
    // These methods are read at the time of the click, because the log panel joins `studio` only
    // after this function has returned.
    await record.start({ clear: studio.clearLog, addAll: studio.addLogs });
    studio.bring('logs');
  };
  const run = () =>
    busy(button('run'), async () => {
      // `starting` counts as alive, so the button then stops the bot. Before the first record the
      // status is undefined, which counts as not alive.
      await (isAlive(state.info?.status) ? record.change('script/stop') : start());
      haptic();
    });
  const restart = async () => {
    await busy(button('restart'), async () => {
      await studio.saveAll();
      // The same request as for a first start, but the log isn't cleared and the visible panel
      // stays.
      await record.change('script/start');
      toast('Перезапущено');
    });
  };
  const save = () =>
    busy(button('save'), async () => {
      if (state.open.some(({ dirty }) => dirty)) await studio.saveAll();
      else toast('Нет несохранённых изменений');
    });
  const more = async () => {
    // The value of each entry is the function to run, so a dismissed sheet leaves nothing to call.
    const chosen = await actionSheet(
      [
        { label: 'Шаблоны проектов', icon: 'apps', value: studio.templates },
        { label: 'Скачать проект (ZIP)', icon: 'download', value: studio.exportZip },
        { label: 'Загрузить проект (ZIP)', icon: 'upload', value: studio.importZip },
        { label: 'Открыть сайт бота', icon: 'globe', value: () => state.info && openOutside(state.info.site_url) },
        { label: 'Справка по скриптам', icon: 'info', value: studio.docs },
      ],
      `Проект @${bot.username}`,
    );
    await chosen?.();
  };

  return {
    // Turns a failure into a message and null, so callers can ignore the promise or carry on
    // without a record.
    async loadInfo() {
      try {
        return await record.load();
      } catch (error) {
        showError(error);
        return null;
      }
    },
    change: record.change,
    restart,
    acts: { run, save, restart, more },
  };
}
