import { ApiError } from '#core/api';
import { busy } from './actions';
import { $, $$, type Html, h, html } from './html';
import { openPanel } from './panel';
import { flip } from './rows';

export interface DialogButton<T = string> {
  label: string;
  /** What the dialog resolves to; the label by default. */
  value?: T | null;
  cls?: 'primary' | 'danger' | 'secondary';
  /** Reads the answer from the dialog's fields. */
  collect?(dialog: HTMLElement): T | null;
  /** Sends the answer. If that fails, the dialog stays open with its fields and shows the error. */
  send?(answer: T): Promise<unknown>;
}

export interface DialogOptions<T> {
  title?: string;
  /** Line breaks are kept. */
  text?: string;
  /** Markup below the text. Switches in it react to taps; `collect` reads their `aria-checked`. */
  html?: Html;
  buttons: readonly DialogButton<T>[];
  /**
   * Set for questions that a web page or somebody else has caused: no button gets the focus, and presses meant for something else don't
   * count.
   */
  unasked?: boolean;
}

function caretToEnd(field: HTMLInputElement): void {
  const { value } = field;
  field.value = '';
  field.value = value;
}

let told = 0;

/** Has screen readers read the whole text of a dialog, such as the price. */
function describe(dialog: HTMLElement): void {
  const lines = $$('p', dialog).filter(({ textContent }) => textContent !== dialog.ariaLabel);
  for (const line of lines) line.id ||= `told-${++told}`;
  if (lines.length) dialog.setAttribute('aria-describedby', lines.map(({ id }) => id).join(' '));
}

/** Opens a dialog. Resolves to the value of the pressed button, or null when it is dismissed. */
export function modal<T = string>({ title, text, html: content, buttons, unasked }: DialogOptions<T>): Promise<T | null> {
  return new Promise((resolve) => {
    let answer: T | null | Promise<T | null> = null;
    const el = h(html`
      <div class="modal">
        ${title && html`<h2>${title}</h2>`}${text && html`<p>${text}</p>`}${content}
        <div class="modal-foot${buttons.length > 2 && ' many'}">${buttons.map(({ label, cls }, i) => html`<button class="btn ${cls}" data-i="${i}">${label}</button>`)}</div>
      </div>`);
    el.ariaLabel = title || text || 'Вопрос';
    describe(el);
    // Where there is but one button, nobody agrees to anything.
    const rests = unasked ?? (buttons.length > 1 ? undefined : false);
    const { close, signal } = openPanel(el, { unasked: rests, leave: 300, onClose: () => resolve(answer) });
    $('.modal-foot', el)!.addEventListener('click', (event) => {
      const pressed = (event.target as Element).closest<HTMLElement>('.btn');
      if (!pressed) return;
      const { label, value = label as T, collect, send } = buttons[Number(pressed.dataset.i)];
      const given = collect ? collect(el) : value;
      if (given === null) return close();
      if (!send) {
        answer = given;
        return close();
      }
      void busy(pressed, async () => {
        $('.hint.error[role]', el)?.remove();
        const sent = send(given);
        // If the user closes the dialog before the answer, the action is done all the same.
        answer = sent.then(
          () => given,
          () => null,
        );
        try {
          await sent;
          close();
        } catch (error) {
          answer = null;
          if (signal.aborted || !(error instanceof ApiError)) throw error;
          $('.modal-foot', el)!.before(h(html`<p class="hint error" role="alert">${error.message}</p>`));
        }
      });
    });
    el.addEventListener('click', ({ target }) => {
      const row = (target as Element).closest<HTMLElement>('[role="switch"]');
      if (row) flip(row);
    });
    el.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement)) return;
      event.preventDefault();
      const next = $$<HTMLInputElement>('input', el).find((input) => !input.value);
      if (next && next !== event.target) next.focus();
      else ($('.modal-foot > .primary', el) ?? $('.modal-foot > .danger', el))?.click();
    });
    const field = $<HTMLInputElement>('textarea, input:not([type=checkbox], [type=radio], [type=range])', el);
    if (!unasked) (field ?? $('.btn.primary', el))?.focus({ preventScroll: true });
    if (field) caretToEnd(field);
  });
}

/**
 * Asks a yes-or-no question: true for yes, false for no, null when dismissed. `said` is a text by somebody else. It has its own place, so
 * that nobody takes it for a text of the application.
 */
export const confirmDlg = (
  title: string,
  text = '',
  okLabel = 'Да',
  danger = false,
  unasked?: boolean,
  said = '',
): Promise<boolean | null> =>
  modal<boolean>({
    title,
    text,
    unasked,
    html: said ? html`<blockquote tabindex="0">${said}</blockquote>` : undefined,
    buttons: [
      { label: 'Отмена', value: false, cls: unasked ? 'primary' : undefined },
      { label: okLabel, value: true, cls: danger ? 'danger' : unasked ? undefined : 'primary' },
    ],
  });

/** Sends an edited text only if it has changed. Otherwise it could undo somebody else's edit. */
export const ifChanged =
  (before: string, send: (text: string) => Promise<unknown>) =>
  async (text: string): Promise<void> => {
    if (text !== before.trim()) await send(text);
  };

/** Asks for a text of at most `max` characters. Resolves to the trimmed text, or null. If `send` fails, the user can correct it. */
export const promptDlg = (
  title: string,
  value = '',
  placeholder = '',
  multiline = false,
  max?: number,
  send?: (text: string) => Promise<unknown>,
): Promise<string | null> =>
  modal({
    title,
    html: html`<label class="field">${
      multiline
        ? html`<textarea rows="3" placeholder=" " ${max && html`maxlength="${max}"`}>${value}</textarea>`
        : html`<input placeholder=" " value="${value}" ${max && html`maxlength="${max}"`}>`
    }<span class="field-name">${placeholder}</span></label>`,
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Готово', cls: 'primary', send, collect: (dialog) => $<HTMLInputElement>('input, textarea', dialog)!.value.trim() },
    ],
  });
