import { ApiError } from '#core/api';
import { busy } from './actions';
import { $, $$, type Html, h, html } from './html';
import { openPanel } from './overlays';
import { flip } from './rows';

export interface DialogButton<T = string> {
  label: string;
  /** The answer of the dialog; the label when it isn't given at all. */
  value?: T | null;
  cls?: 'primary' | 'danger' | 'secondary';
  /** Reads the answer from the fields of the dialog. */
  collect?(dialog: HTMLElement): T | null;
  /** Does what the answer is for. When that is refused, the dialog stays with all that was typed, and says why. */
  send?(answer: T): Promise<unknown>;
}

export interface DialogOptions<T> {
  title?: string;
  /** Its line breaks are shown. */
  text?: string;
  /** Fields and lists below the text. Switches among them answer to taps; `collect` reads their "aria-checked". */
  html?: Html;
  buttons: readonly DialogButton<T>[];
  /** Somebody else's page asks: no button has the focus, and none takes a press that was meant for something else. */
  unasked?: boolean;
}

function caretToEnd(field: HTMLInputElement): void {
  const { value } = field;
  field.value = '';
  field.value = value;
}

let told = 0;

/** A question is read out with all that it says, as a sum. */
function describe(dialog: HTMLElement): void {
  const lines = $$('p', dialog).filter(({ textContent }) => textContent !== dialog.ariaLabel);
  for (const line of lines) line.id ||= `told-${++told}`;
  if (lines.length) dialog.setAttribute('aria-describedby', lines.map(({ id }) => id).join(' '));
}

/** Asks in the middle of the window. Answers what the pressed button stands for, null when dismissed. */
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
    const { close, signal } = openPanel(el, { unasked, leave: 300, onClose: () => resolve(answer) });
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
        // Whoever closes the dialog meanwhile takes back nothing that is done.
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
 * True only when the user agreed; a refusal is false, a dismissal null. What came unasked is easier to refuse. Words of somebody
 * else, `said`, stand in a place of their own: whatever they are, nobody takes them for those of the application.
 */
export const confirmDlg = (title: string, text = '', okLabel = 'Да', danger = false, unasked = false, said = ''): Promise<boolean | null> =>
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

/** For a text that takes the place of another: one that was left as it was undoes nothing that somebody else has changed meanwhile. */
export const ifChanged =
  (before: string, send: (text: string) => Promise<unknown>) =>
  async (text: string): Promise<void> => {
    if (text !== before.trim()) await send(text);
  };

/** Asks for a text, of `max` characters at most, and answers it trimmed, or null. What `send` refuses can be corrected at once. */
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
