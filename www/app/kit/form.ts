import { ApiError } from '#core/api';
import { busy } from './actions';
import { $, $$, type Html, h, html } from './html';
import { icon } from './icons';

interface FieldOptions {
  value?: string | number | null;
  type?: 'text' | 'password' | 'email' | 'tel' | 'url' | 'datetime-local';
  max?: number;
  lines?: boolean;
  autocomplete?: string;
  /** For names, codes and addresses: no capital letters, no spell check. */
  plain?: boolean;
  inputmode?: string;
  /** A note beneath the field. */
  hint?: string;
}

/** A field of a form. `refuse` shows errors beneath it. */
export function field(name: string, label: string, options: FieldOptions = {}): Html {
  const { value, type = 'text', max, lines, autocomplete = 'off', plain, inputmode, hint } = options;
  const common = html`name="${name}" placeholder=" " autocomplete="${autocomplete}" ${max && html`maxlength="${max}"`}
    ${plain && html`autocapitalize="none" spellcheck="false"`} ${inputmode && html`inputmode="${inputmode}"`}`;
  const input = lines ? html`<textarea ${common}>${value}</textarea>` : html`<input type="${type}" value="${value}" ${common}>`;
  return html`<div class="field-box"><label class="field">${input}<span class="field-name">${label}</span></label>${hint && html`<p class="hint">${hint}</p>`}</div>`;
}

export const selectField = (name: string, label: string, list: readonly [value: string, label: string][], chosen = ''): Html => html`
  <div class="field-box">
    <label class="field">
      <select name="${name}">${list.map(([value, text]) => html`<option value="${value}" ${value === chosen && html`selected`}>${text}</option>`)}</select>
      <span class="field-name">${label}</span>${icon('select')}
    </label>
  </div>`;

let refusals = 0;

/**
 * Shows an error beneath a field until the field changes, or above the button without one. Screen readers read it once: at once, or when
 * the field gets the focus.
 */
export function refuse(form: HTMLFormElement, name: string | null, message: string): void {
  const text = h(html`<p class="hint error" id="refusal-${++refusals}">${message}</p>`);
  const input = name ? (form.elements.namedItem(name) as HTMLInputElement | null) : null;
  const place = input?.closest('.field') ?? input?.closest('.field-box');
  if (!place || input === document.activeElement) text.role = 'alert';
  if (!input || !place) {
    const button = $('.btn.primary', form);
    if (button) button.before(text);
    else form.append(text);
    // The button may be in a foot outside the scrolling part.
    text.scrollIntoView({ block: 'nearest' });
    // The error may be about any field, so it goes as soon as one changes.
    form.addEventListener('input', () => text.remove(), { once: true });
    return;
  }
  place.classList.add('error');
  place.after(text);
  input.setAttribute('aria-invalid', 'true');
  input.setAttribute('aria-describedby', text.id);
  input.addEventListener('input', () => accept(form, input), { once: true });
}

/** Removes the errors of one field, or of all. */
function accept(form: HTMLFormElement, input?: HTMLElement): void {
  for (const field of input ? [input] : $$('[aria-invalid]', form)) {
    field.closest('.error')?.classList.remove('error');
    document.getElementById(field.getAttribute('aria-describedby') ?? '')?.remove();
    for (const name of ['aria-invalid', 'aria-describedby']) field.removeAttribute(name);
  }
  if (!input) for (const text of $$('[id^="refusal-"]', form)) text.remove();
}

/** The values by field name. All but passwords are trimmed. */
export type Values = Record<string, string>;

interface FormOptions {
  /** Errors by field name. */
  check?(values: Values): Record<string, string | false | null | undefined>;
  /** Sends the form. If it rejects, the form shows the error and keeps what was typed. */
  submit(values: Values): Promise<unknown>;
  /** For a button outside the form. */
  button?: HTMLElement | null;
}

export function valuesOf(form: HTMLFormElement): Values {
  const values: Values = {};
  for (const [name, value] of new FormData(form)) {
    const secret = $(`input[type="password"][name="${name}"]`, form);
    values[name] = secret ? String(value) : String(value).trim();
  }
  return values;
}

/** Makes a form work: it checks the fields, sends once, shows that it is busy, and shows errors beneath the fields. */
export function bindForm(form: HTMLFormElement, { check, submit, button }: FormOptions): void {
  form.noValidate = true;
  const send = button ?? $('.btn.primary', form);
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    if (send?.classList.contains('busy')) return;
    accept(form);
    const values = valuesOf(form);
    const wrong = Object.entries(check?.(values) ?? {}).filter(([, message]) => message) as [string, string][];
    for (const [name, message] of wrong) refuse(form, name, message);
    if (wrong.length) return (form.elements.namedItem(wrong[0][0]) as HTMLElement | null)?.focus();
    void busy(send, async () => {
      try {
        await submit(values);
      } catch (error) {
        if (!(error instanceof ApiError)) throw error;
        const only = form.querySelectorAll('.field').length === 1 && $('.field > [name]', form)?.getAttribute('name');
        const name = typeof error.data?.field === 'string' ? error.data.field : only || null;
        refuse(form, name, error.message);
        if (name) (form.elements.namedItem(name) as HTMLElement | null)?.focus();
      }
    });
  });
  // Browsers submit a form with several fields on Enter only if the button is inside.
  form.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement) || !button) return;
    event.preventDefault();
    form.requestSubmit();
  });
  if (button) button.addEventListener('click', () => form.requestSubmit());
}
