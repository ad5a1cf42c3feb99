/*
 * Builds the card with the settings of the outgoing mail and the tools to try them out. `mailForm`
 * fills it from the given settings and ties three buttons to requests: saving, sending a test
 * letter and probing the ports. The fields are read only when a button is pressed, so the elements
 * themselves hold the state. Results of the probing go into their own part of the card, explained
 * by `verdict`, while a save ends with `saved`, through which the owner draws the card anew.
 */
import { LENGTHS } from '#common/limits';
import type { MailProbe, MailSettings } from '#common/records/admin';
import { api } from '#core/api';
import { state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { field } from '#kit/form';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { toast } from '#kit/toast';

/**
 * Used when no settings are passed, so the form can also be drawn before anything is known about
 * the mail.
 */
const USUAL: MailSettings = {
  enabled: false,
  from_env: false,
  last_error: '',
  host: '',
  port: 587,
  user: '',
  from: '',
  has_pass: false,
};
/** Example values in the empty fields. */
const HOST = 'smtp.example.org';
const SUPPORT = 'help@example.org';

/**
 * The saved password is never put into its field: `has_pass` only changes the label, which tells
 * that typing replaces it.
 */
const content = ({ enabled, from_env, last_error, host, port, user, from, has_pass }: MailSettings): Html => html`
  <p class="note">${
    enabled
      ? '✅ Почта настроена — коды при регистрации и входе приходят на e-mail.'
      : '⚠️ Почта не настроена — регистрация и вход работают без кода на e-mail.'
  }${from_env && ' Настройки заданы в файле .env на сервере.'}</p>
  ${last_error && html`<p class="hint error">${icon('info', 20)}<b>Последняя ошибка отправки:</b> ${last_error}</p>`}
  ${field('host', 'Сервер SMTP', { value: host || HOST, max: 200, plain: true })}
  ${field('port', 'Порт', { value: port || 587, max: 5, inputmode: 'numeric' })}
  ${field('user', `Логин (${SUPPORT})`, { value: user, max: 200, plain: true })}
  <div class="wide adm-long">${field('pass', has_pass ? 'Пароль (сохранён, введите чтобы сменить)' : 'Пароль от ящика', { type: 'password', autocomplete: 'new-password', max: 200 })}</div>
  <div class="wide adm-long">${field('from', `Отправитель, например Vantiro <${SUPPORT}>`, { value: from, max: 200, plain: true })}</div>
  <button type="button" class="btn primary" data-act="save">Сохранить почту</button>
  <div class="wide adm-line">
    ${field('to', 'Куда отправить тест', { value: state.me?.email, type: 'email', max: LENGTHS.email, plain: true })}
    <button type="button" class="btn" data-act="test">Тестовое письмо</button>
  </div>
  <button type="button" class="btn" data-act="diagnose">${icon('refresh', 20)}Проверить подключение</button>
  <div class="wide" data-part="probes"></div>`;

/** What the test of the ports means. */
export function verdict(probes: readonly MailProbe[]): string {
  // One working probe is enough, whatever happened to the others.
  if (probes.some(({ ok }) => ok)) return 'Есть рабочий вариант — сервер будет использовать его сам. Отправьте тестовое письмо.';
  // Applies only if no probe got past the greeting. If 465 fails to connect but 587 fails at a
  // later stage, the network is open and the last answer is given instead. An empty list also ends
  // up here.
  if (probes.every(({ stage }) => stage === 'connect' || stage === 'greeting'))
    return 'Сервер не может подключиться ни к одному порту — хостинг VPS блокирует исходящую почту. Напишите в поддержку хостинга: «откройте исходящие порты 465, 587 и 2525».';
  return 'Проверьте логин (полный адрес ящика) и пароль.';
}

/**
 * A failed probe shows its own error text, a working one a fixed phrase.
 */
const probeRow = ({ port, secure, ok, error }: MailProbe): Html => html`
  <div class="item"><span class="grow">${ok ? '✅' : '❌'} ${port} · ${secure === 'tls' ? 'SSL/TLS' : 'STARTTLS'}
    <small class="${ok && 'adm-plus'}">${ok ? 'подключение и вход — работает' : error}</small></span></div>`;

/** The settings of the mail server that sends codes. `saved` redraws the whole part. */
export function mailForm(settings: MailSettings = USUAL, saved: () => Promise<unknown>): HTMLElement {
  // A parameter of undefined selects the usual settings; null would not.
  const el = h(html`<div class="card adm-form">${content(settings)}</div>`);
  const typed = (name: string) => $<HTMLInputElement>(`[name="${name}"]`, el)!.value.trim();
  // Found once and kept, as `fill` changes only what is inside this element.
  const probes = $('[data-part="probes"]', el)!;
  const note = (text: string) => fill(probes, html`<p class="note">${text}</p>`);
  onActs(el, {
    save: (button) =>
      void busy(button, async () => {
        // An empty password is left out of the request altogether, so the server can tell 'not
        // typed' from a new one. A port that isn't a number is sent as 0.
        const pass = typed('pass');
        const [host, user, from] = ['host', 'user', 'from'].map(typed);
        await api.post('/api/admin/mail', { host, port: Number(typed('port')) || 0, user, from, ...(pass && { pass }) });
        toast('Почта сохранена');
        // Awaited inside `busy`, so the action lasts until the card has been redrawn.
        await saved();
      }),
    test: (button) =>
      void busy(button, async () => {
        // The address comes from the field, but the mail settings aren't sent along: what was
        // typed and not yet saved plays no part in this request.
        await api.post('/api/admin/mail/test', { to: typed('to') }, { held: true });
        toast('Письмо отправлено — проверьте почту');
      }),
    diagnose: (button) =>
      void busy(button, async () => {
        // Shown before the request because the probing takes long. The results or the error then
        // take its place.
        note('Проверяю порты 587, 465, 2525, 25… до 40 секунд');
        try {
          const { results } = await api.post<{ results: MailProbe[] }>('/api/admin/mail/diagnose', {}, { held: true });
          fill(probes, html`<div class="list">${results.map(probeRow)}</div><p class="note">${verdict(results)}</p>`);
        } catch (error) {
          // The error is shown where the results would be, and since it is caught here it doesn't
          // reach `busy`.
          note((error as Error).message);
        }
      }),
  });
  return el;
}
