/*
 * Turns typed lines into commands for the bot's project and prints what comes back. Enter passes a
 * line to `runCmd`, which records it in the history and queues it; `clear`, `cls` and `history`
 * are handled here, and the rest goes to the service through `send`. Each answer sets the folder
 * `cwd` that the next command is sent with. Commands that change the bot or its files also make
 * the studio load them again.
 */
import type { TermAnswer } from '#common/records/studio';
import { api } from '#core/api';
import { $, h, html } from '#kit/html';
import type { Studio, Terminal } from '../studio';
import { completed, completions } from './completion';
import './console.css';
import { history } from './history';

const MOST = 1500;

type Kind = 'cmd' | 'err' | 'dim' | 'busy' | '';

const HELLO = `Введите help — список команд. Tab — автодополнение, ↑/↓ — история. js <код> выполняет JavaScript прямо в работающем боте.`;

/** Commands that change the bot's record, and those that change its files. */
const CHANGES_BOT = /^(?:start|stop|restart|deploy|entry|env|template)\b/;
/**
 * `echo` counts only with a `>` after it, that is, when it writes to a file. The `s` flag lets the
 * dot cross line breaks in the text before it. `template` is in both patterns, so it reloads both.
 */
const CHANGES_FILES = /^(?:touch|mkdir|rm|del|mv|cp|template|echo .*>)/s;

/** Sends commands to the service, which runs them in the project, and prints their output. */
export function terminalPanel(studio: Studio, el: HTMLElement): Terminal {
  const { bot, signal } = studio;
  el.append(
    h(html`<div role="log" aria-label="Терминал" tabindex="0"></div>`),
    h(html`
      <label><span><bdi></bdi></span><input placeholder="help — список команд" aria-label="Команда" spellcheck="false" autocapitalize="off" autocomplete="off" autocorrect="off" enterkeyhint="send"></label>`),
  );
  const output = $('[role="log"]', el)!;
  const input = $<HTMLInputElement>('input', el)!;
  const past = history();
  // Relative to the project's root, which is the empty string.
  let cwd = '';

  const prompt = () => `${bot.username}:~${cwd && `/${cwd}`}$`;
  const showPrompt = () => {
    $('label bdi', el)!.textContent = prompt();
  };
  const tprint = (text: string, kind: Kind = ''): HTMLElement => {
    const entry = h(html`<p class="${kind}">${text}</p>`);
    output.append(entry);
    while (output.childElementCount > MOST) output.firstElementChild!.remove();
    output.scrollTop = output.scrollHeight;
    return entry;
  };
  const clear = () => output.replaceChildren();

  /** Reloads open files after a command has changed the project. Otherwise saving one would undo the change. */
  const lookAgain = async () => {
    // Has to finish first: the loop below compares open files with the new list and skips those
    // that no longer exist.
    await studio.loadFiles();
    const { open, files } = studio.state;
    for (const { path } of open) if (files?.some((file) => file.path === path)) studio.fileReplaced(path);
  };

  const send = async (line: string) => {
    const busy = tprint('…', 'busy');
    try {
      const { out, error, clear: empty, cwd: now } = await api.post<TermAnswer>(studio.of('term'), { line, cwd });
      busy.remove();
      // The studio may have closed during the request, and then nothing more is printed or
      // reloaded.
      if (signal.aborted) return;
      if (empty) clear();
      if (out) tprint(out, error ? 'err' : '');
      // An answer without a folder puts the terminal back in the root.
      cwd = now ?? '';
      showPrompt();
    } catch (error) {
      // The error ends here and isn't thrown on, because a rejected promise would stop every later
      // command in the queue. The folder stays as it was.
      busy.remove();
      tprint(`✖ ${(error as Error).message}`, 'err');
      return;
    }
    const command = line.trim();
    if (CHANGES_BOT.test(command)) void studio.loadInfo();
    if (CHANGES_FILES.test(command)) void lookAgain();
  };

  /** Commands run one after another: the one after a `cd` has to run in the new folder. */
  let last = Promise.resolve();
  const runCmd = (line: string) => {
    const command = line.trim();
    if (!command) return void tprint(prompt(), 'cmd');
    // Added before the command runs, so `history` lists itself as its last line.
    past.add(line);
    // The prompt is added when the command runs, since the folder may still change.
    const waits = tprint(line, 'dim');
    // Each command is chained to the one before, and its prompt is built only when its turn comes.
    // After `cd lib`, a waiting `rm a.js` is printed and sent with `lib`.
    last = last.then(async () => {
      waits.remove();
      tprint(`${prompt()} ${line}`, 'cmd');
      if (command === 'clear' || command === 'cls') return clear();
      if (command === 'history')
        return void tprint(
          past.lines
            .toReversed()
            .map((one, at) => `${at + 1}  ${one}`)
            .join('\n'),
        );
      await send(line);
    });
  };

  const complete = () => {
    // Files that haven't loaded yet count as none, so only commands are completed until then.
    const found = completions(input.value, studio.state.files ?? [], cwd);
    if (found.length === 1) input.value = completed(input.value, found[0]);
    else if (found.length) tprint(found.join('   '), 'dim');
  };
  const keys: Record<string, () => unknown> = {
    Enter() {
      const { value } = input;
      input.value = '';
      runCmd(value);
    },
    ArrowUp() {
      // With nothing older, the field keeps its text.
      input.value = past.older() ?? input.value;
    },
    ArrowDown() {
      input.value = past.newer();
    },
    Tab: complete,
    // The first Escape leaves the field, the second one the studio.
    Escape: () => input.blur(),
  };
  input.addEventListener('keydown', (event) => {
    const { key, ctrlKey, shiftKey, metaKey, altKey, isComposing } = event;
    // `code` names the physical key, so the shortcut also works when the layout is Russian and
    // `key` isn't a Latin letter.
    const clears = ctrlKey && !shiftKey && event.code === 'KeyL';
    // Tab keeps its usual job of moving the focus when Shift is held or the field is empty, so
    // keyboard users can leave. During composition, Enter belongs to the input method.
    const act = clears
      ? clear
      : !ctrlKey && !metaKey && !altKey && !isComposing && !(key === 'Tab' && (shiftKey || !input.value)) && keys[key];
    if (!act) return;
    event.preventDefault();
    act();
  });
  output.addEventListener('click', () => {
    // A click that ends a text selection doesn't move the focus, so output can be selected and
    // copied.
    if (getSelection()?.isCollapsed !== false) input.focus({ preventScroll: true });
  });

  showPrompt();
  tprint(`Vantiro Bot Terminal · проект @${bot.username}\n${HELLO}`, 'dim');
  return { focusTerminal: () => input.focus({ preventScroll: true }), clearTerminal: clear };
}
