/*
 * Edits a bot's commands and its menu button without storing anything itself. The two list helpers
 * return new arrays and leave their input alone, while the two dialogs check and tidy what was
 * typed and pass it to the caller's send function. The caller thus decides how a change is saved.
 */
import { LENGTHS } from '#common/limits';
import type { Bot, BotChange } from '#common/records/bots';
import type { BotCommand } from '#common/types';
import { modal } from '#kit/dialog';
import { bindForm, field } from '#kit/form';
import { $, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { sheet } from '#kit/sheet';

/** Moves a command one place up. It is found by its name, since the list may have changed after it was drawn. */
export function raised(commands: readonly BotCommand[], name: string): BotCommand[] {
  // The index is -1 for a command that has gone and 0 for the first one; neither can move, so both
  // give an unchanged copy.
  const at = commands.findIndex(({ command }) => command === name);
  // Raising c in [a, b, c] finds it at 2 and joins [a], c, b and an empty rest into [a, c, b].
  return at < 1 ? [...commands] : [...commands.slice(0, at - 1), commands[at], commands[at - 1], ...commands.slice(at + 1)];
}

export const dropped = (commands: readonly BotCommand[], name: string): BotCommand[] => commands.filter(({ command }) => command !== name);

/** Asks for a new command. `present` returns the existing ones at the moment of sending. */
export function askCommand(present: () => readonly BotCommand[], send: (command: BotCommand) => Promise<unknown>): void {
  // The command field takes 33 characters: a slash and the 32 that the check allows.
  const { el, body, close } = sheet({
    title: 'Новая команда',
    body: html`
      <form class="form">
        ${field('command', 'Команда, например /start', { max: 33, plain: true })}
        ${field('description', 'Описание', { max: LENGTHS.command })}
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Добавить</button>`,
  });
  // Only one leading slash is removed, so "/Start" becomes "start", while "//start" keeps a slash
  // and fails the check.
  const bare = (typed: string) => typed.replace(/^\//, '').toLowerCase();
  bindForm($<HTMLFormElement>('form', body)!, {
    button: $('.sheet-foot > .btn', el),
    check({ command }) {
      const name = bare(command);
      if (!/^[a-z0-9_]{1,32}$/.test(name)) return { command: 'Команда: латиница, цифры и _' };
      return { command: present().some((other) => other.command === name) && 'Такая команда уже есть' };
    },
    async submit({ command, description }) {
      // The form passes on the text as typed, so it is reduced again here to the name that was
      // checked.
      const name = bare(command);
      await send({ command: name, description: description || name });
      // Reached only if sending succeeded; after a failure the sheet keeps what was typed.
      close();
    },
  });
  readyToType($('[name="command"]', body));
}

/** Asks for the mini-app behind the bot's menu button. With an empty address, the button shows the commands. */
export const askMenu = ({ menu, site }: Bot, send: (menu: BotChange['menu']) => Promise<unknown>): Promise<unknown> =>
  modal<{ menu: BotChange['menu'] }>({
    title: 'Кнопка «Меню»',
    text: 'Укажите адрес мини-приложения — у поля ввода появится кнопка с вашим текстом. Оставьте адрес пустым, чтобы кнопка снова показывала команды.',
    html: html`
      <div class="form">
        ${field('text', 'Текст кнопки, например «🎰 Играть»', { value: menu?.text, max: LENGTHS.menu })}
        ${field('url', 'Адрес (https://…)', { value: menu?.web_app.url ?? site, max: LENGTHS.webAddress, plain: true, inputmode: 'url' })}
      </div>`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Сохранить',
        cls: 'primary',
        collect(dialog) {
          const [text, url] = ['text', 'url'].map((name) => $<HTMLInputElement>(`[name="${name}"]`, dialog)!.value.trim());
          // An empty address clears the menu whatever the text says. The result is wrapped in an
          // object so that { menu: null } differs from the plain null of the cancel button.
          return { menu: url ? { text: text || 'Открыть', url } : null };
        },
        send: ({ menu }) => send(menu),
      },
    ],
  });
