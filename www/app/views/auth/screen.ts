/*
 * Draws the sign-in and sign-up form, sends it, and carries the answer to the end. `showAuth`
 * shows an `AuthScreen` as the page itself or as a dialog above the running application. `submit`
 * calls `done` for a finished sign-in, and otherwise hands over to the steps module, which
 * replaces the form through `showStep` and comes back through `take` and `done`. Both ways of
 * showing finish in `end`, which calls `complete` only if a token was taken. Once the element is
 * inert, late answers are dropped.
 */
import { pwProblem, pwStrength } from '#common/account/password';
import { LENGTHS } from '#common/limits';
import type { EmailCode, Me, SignInResult, TwoFactor } from '#common/types';
import { postAuth } from '#core/account/auth';
import { passkeySupported } from '#core/account/passkeys';
import { ApiError } from '#core/api';
import { after, ignore } from '#core/async';
import { ls, lsPlain } from '#core/ls';
import { keepToken, setToken } from '#core/net/session';
import { busy } from '#kit/actions';
import { $, $$, discard, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { logoSvg } from '#kit/logo';
import { animate } from '#kit/motion';
import { openOverlay, readyToType, reveal } from '#kit/overlays';
import { openPanel, type Panel } from '#kit/panel';
import { countdown } from './countdown';
import { shake } from './shake';

/** The steps after a password, as codes and the profile. Most sign-ins don't need this module. */
const loadSteps = () => import('./steps');

const showQr = (screen: AuthScreen) => void import('#screens').then(({ openAuthQr }) => openAuthQr(screen));

type Mode = 'login' | 'register';

/** `me` is undefined when the sign-up was closed before its last step. */
type Complete = (me: Me | undefined, token: string) => void;

const TEXTS = {
  login: {
    submit: 'Войти',
    heading: 'Вход',
    sub: 'Введите логин и пароль от аккаунта',
    question: 'Нет аккаунта?',
    swap: 'Зарегистрироваться',
    autocomplete: 'current-password',
  },
  register: {
    submit: 'Создать аккаунт',
    heading: 'Регистрация',
    sub: 'Создайте аккаунт за минуту',
    question: 'Уже есть аккаунт?',
    swap: 'Войти',
    autocomplete: 'new-password',
  },
} as const;

const FEATURES = [
  ['chat', 'Чаты, группы и каналы без ограничений'],
  ['phone', 'Звонки и видео в отличном качестве'],
  ['lock', 'Секретные чаты со сквозным шифрованием'],
  ['gift', 'Стикеры, подарки и музыка'],
] as const;

const REF = 'vq_ref';

/** The code of the person who invited the user. It comes with the start address, and is kept until the sign-in is complete. */
function referral(): string {
  const clean = (text: string | null) => (text ?? '').replace(/\W/g, '').slice(0, 32);
  const given = clean(new URLSearchParams(location.search).get('ref'));
  // Storage may throw when the browser blocks it. A code from the address still counts then, for
  // this page only.
  try {
    if (!given) return clean(localStorage.getItem(REF));
    localStorage.setItem(REF, given);
  } catch {}
  return given;
}

/** The sign-in screen. Later steps replace the form, and end in `done`. */
export class AuthScreen {
  mode: Mode = 'login';
  readonly ref = referral();
  readonly el: HTMLElement;
  /**
   * Hidden and not removed during a step, so what was typed is still there after going back.
   */
  readonly form: HTMLFormElement;
  /** The token and profile of the account that has signed in here. */
  private token = '';
  private user?: Me;
  /** Set when the screen lies above the application as a dialog. */
  private panel?: Panel;
  private stopCountdown = () => {};
  /** Ends with the step that replaces the form. */
  private step = new AbortController();

  constructor(
    private readonly complete: Complete,
    /** Adds a second account to the running application. */
    readonly adds: boolean,
    private readonly title: string,
  ) {
    this.el = h(this.markup(adds));
    this.form = $<HTMLFormElement>('form', this.el)!;
    this.form.onsubmit = (event) => {
      event.preventDefault();
      void this.submit();
    };
    this.button('swap').onclick = () => this.setMode(this.mode === 'login' ? 'register' : 'login');
    this.button('forgot').onclick = () => void loadSteps().then(({ resetPassword }) => resetPassword(this));
    this.button('qr').onclick = () => showQr(this);
    this.form.password.oninput = () => this.paintStrength();
    const key = $('[data-id="passkey"]', this.form);
    if (key) key.onclick = () => void this.useKey(key);
    const close = $('[data-id="close"]', this.el);
    if (close) close.onclick = () => this.close();
  }

  show(): void {
    if (this.adds) {
      this.el.ariaLabel = this.title;
      this.panel = openPanel(this.el, { whole: true, leave: 450, onClose: () => this.end() });
    } else {
      $('#app')!.append(this.el);
      reveal([this.el]);
    }
    readyToType(this.form.username);
  }

  /**
   * Starts in the state of `login`: the part for a sign-up stays hidden until `setMode` shows it.
   * Buttons other than the submit one need the type `button`, or a click on them would send the
   * form.
   */
  private markup(closable: boolean) {
    const text = TEXTS.login;
    return html`
      <main class="auth${closable && ' adds'}">
        <section class="auth-hero">
          ${logoSvg(104)}
          <h1>Добро пожаловать в&nbsp;<em>Vantiro</em></h1>
          <p>Общайтесь свободно. Красиво. Быстро.</p>
          <ul>${FEATURES.map(([name, line]) => html`<li>${icon(name, 18)}${line}</li>`)}</ul>
        </section>
        <form class="auth-form" novalidate>
          <h2>${this.title || text.heading}</h2>
          <p class="auth-lead">${text.sub}</p>
          <label class="field"><input name="username" placeholder=" " maxlength="${LENGTHS.name}" autocomplete="username" autocapitalize="none" spellcheck="false"><span class="field-name">Логин</span></label>
          <label class="field"><input name="password" type="password" placeholder=" " autocomplete="${text.autocomplete}"><span class="field-name">Пароль</span></label>
          <div class="auth-new" data-only="register" hidden>
            <div class="auth-meter" aria-live="polite"><i></i><span></span></div>
            <label class="field"><input name="email" type="email" placeholder=" " maxlength="${LENGTHS.email}" autocomplete="email" autocapitalize="none" spellcheck="false"><span class="field-name">Электронная почта</span></label>
            ${this.ref && html`<p class="auth-ref">${icon('gift', 18)}Вас пригласил @${this.ref}</p>`}
          </div>
          <p class="hint error" id="auth-error" role="alert"></p>
          <button class="btn primary wide" data-id="submit">${text.submit}</button>
          <div class="auth-swap"><span>${text.question}</span><button type="button" class="btn ghost small" data-id="swap">${text.swap}</button></div>
          <button type="button" class="btn ghost small" data-id="forgot" data-only="login">Забыли пароль?</button>
          <button type="button" class="btn wide" data-id="qr" data-only="login">${icon('qr', 20)}Войти по QR-коду</button>
          ${passkeySupported() && html`<button type="button" class="btn wide" data-id="passkey" data-only="login">${icon('key', 20)}Войти с ключом доступа</button>`}
        </form>
        ${closable && html`<button type="button" class="icon-btn auth-close" data-id="close" title="Закрыть" aria-label="Закрыть">${icon('close')}</button>`}
      </main>`;
  }

  button(id: string): HTMLButtonElement {
    return $<HTMLButtonElement>(`[data-id="${id}"]`, this.form)!;
  }

  private setMode(mode: Mode): void {
    this.mode = mode;
    const text = TEXTS[mode];
    $('h2', this.form)!.textContent = text.heading;
    $('.auth-lead', this.form)!.textContent = text.sub;
    $('.auth-swap > span', this.form)!.textContent = text.question;
    this.button('swap').textContent = text.swap;
    // A disabled button is busy or shows a countdown. `unlock` writes the text afterwards, from
    // the mode of that moment.
    if (!this.button('submit').disabled) this.button('submit').textContent = text.submit;
    this.form.password.autocomplete = text.autocomplete;
    for (const element of $$('[data-only]', this.form)) element.hidden = element.dataset.only !== mode;
    this.setError('');
    this.paintStrength();
    animate(this.form, [{ opacity: 0.3, transform: 'translateY(10px)' }, {}], { duration: 350 });
  }

  private paintStrength(): void {
    const { score, label } = pwStrength(this.form.password.value, this.form.username.value);
    const meter = $('.auth-meter', this.form)!;
    meter.dataset.score = String(score);
    meter.lastElementChild!.textContent = label;
  }

  setError(message: string): void {
    $('.hint.error', this.form)!.textContent = message;
    for (const wrong of $$('[aria-invalid]', this.form)) this.clear(wrong);
  }

  private clear(input: HTMLElement): void {
    input.closest('.field')!.classList.remove('error');
    for (const name of ['aria-invalid', 'aria-describedby']) input.removeAttribute(name);
  }

  /** Shows an error below the form, and focuses the field that it is about. */
  fail(message: string, name?: unknown): void {
    // This comes first, because it takes away the marks of earlier errors and would take the new
    // one too.
    this.setError(message);
    shake(this.form);
    // The name can come from the service's answer, so it may be missing or match nothing in the
    // form. Then only the message is shown.
    const input = typeof name === 'string' && $(`[name="${CSS.escape(name)}"]`, this.form);
    if (!input) return;
    input.closest('.field')!.classList.add('error');
    input.ariaInvalid = 'true';
    input.setAttribute('aria-describedby', 'auth-error');
    input.addEventListener('input', () => this.clear(input), { once: true });
    input.focus();
  }

  private async submit(): Promise<void> {
    const submit = this.button('submit');
    if (submit.disabled) return;
    this.setError('');
    // Kept for the whole request: the user may press `swap` before the answer comes, and it must
    // be read as the kind that was sent.
    const { mode } = this;
    const value = (name: string): string => this.form[name].value;
    const [username, password, email] = ['username', 'password', 'email'].map(value);
    if (mode === 'register') {
      const problem = pwProblem(password, username);
      if (problem) return this.fail(problem, 'password');
      if (!/^[^\s@]+@[^\s@]+\.[a-z]{2,}$/i.test(email)) return this.fail('Введите корректную почту — на неё придёт код', 'email');
    }

    submit.disabled = true;
    submit.classList.add('busy');
    let lockedUntil: number | undefined;
    try {
      type Answer = SignInResult | TwoFactor | EmailCode;
      const answer =
        mode === 'login'
          ? await postAuth<Answer>('login', { username, password })
          : await postAuth<Answer>('register', { username, password, email, ref: this.ref });
      // A sign-up that needs no code still lacks its profile, so only a finished sign-in reaches
      // `done`. The module is awaited inside `try`, so a failed load shows in the form like other
      // errors.
      if ('need_2fa' in answer || 'need_email_code' in answer) (await loadSteps()).askCode(this, answer);
      else if (mode === 'register') (await loadSteps()).profileStep(this, answer.token);
      else this.done(answer);
    } catch (error) {
      // Only an `ApiError` carries data. Its `field` names the input to mark, and a numeric
      // `retry_at`, in milliseconds like `Date.now()`, starts the waiting time.
      const data = error instanceof ApiError ? error.data : undefined;
      this.fail((error as Error).message, data?.field);
      const until = data?.retry_at;
      if (typeof until === 'number') lockedUntil = until;
    } finally {
      submit.classList.remove('busy');
      // Runs after a success too: a step only hides the form, and the button has to work again
      // when the user goes back.
      if (lockedUntil) this.lock(lockedUntil);
      else this.unlock();
      // Disabling the button took the focus from it: without this, a screen reader would lose its place.
      if (document.activeElement === document.body && !this.over) submit.focus({ preventScroll: true });
    }
  }

  /** Signs in with a passkey. */
  private async useKey(button: HTMLElement): Promise<void> {
    this.setError('');
    await busy(button, async () => {
      const { signInWithPasskey } = await import('#screens');
      // A rejected call shows its message, and since `fail` returns nothing, `answer` is undefined
      // and `done` isn't reached.
      const answer = await signInWithPasskey().catch((error) => this.fail(error.message));
      if (answer) this.done(answer);
    });
  }

  private unlock(): void {
    const submit = this.button('submit');
    submit.disabled = false;
    submit.textContent = TEXTS[this.mode].submit;
  }

  /** Disables the form until the service accepts another attempt. */
  private lock(until: number): void {
    // Two countdowns would write to the same button by turns. The new one paints at once: with 90
    // seconds left, the button says «Подождите 1:30».
    this.stopCountdown();
    const submit = this.button('submit');
    submit.disabled = true;
    this.stopCountdown = countdown(
      until,
      (text) => {
        submit.textContent = text;
      },
      () => this.unlock(),
    );
  }

  /** The screen is closed, or the sign-in complete: late answers are ignored. */
  get over(): boolean {
    // `done` makes the element inert when it is the whole page; for a dialog, this comes with the
    // closing of the panel.
    return this.el.inert;
  }

  /** Replaces the form by a step until the returned signal fires. With `wayBack`, Escape and the back gesture return to the form. */
  showStep(step: HTMLElement, wayBack = true): AbortSignal {
    // The aborted signal tells the caller that nothing is shown, so no code is remembered for it
    // either.
    if (this.over) return AbortSignal.abort();
    // Ends an earlier step and creates the controller whose signal is returned below. It also
    // shows the form, which can therefore be hidden only afterwards.
    this.closeStep();
    this.form.hidden = true;
    this.el.classList.add('in-step');
    this.form.after(step);
    // The form may have been scrolled.
    this.el.scrollTop = 0;
    const { signal } = this.step;
    // `openOverlay` runs right here; only the function it returns waits for the signal. So the
    // overlay goes however the step ends. The profile step passes false, because its account
    // exists already and the form is of no more use.
    if (wayBack)
      signal.addEventListener(
        'abort',
        openOverlay(() => this.closeStep()),
      );
    return signal;
  }

  closeStep(): void {
    // Listeners of the signal remove the overlay and the remembered code. An aborted controller
    // can't be used again, so a new one follows. Without an open step this changes nothing.
    this.step.abort();
    this.step = new AbortController();
    $('.auth-step', this.el)?.remove();
    this.el.classList.remove('in-step');
    this.form.hidden = false;
    // The focused field has disappeared with the step.
    if (document.activeElement === document.body) readyToType(this.form.username);
  }

  /** Stores the token of the new account. An added account only joins the list: the running page keeps its own. */
  take(token: string): void {
    // Remembered so that `done` doesn't store it twice, and so that `end` reports the account even
    // if the profile was never filled in.
    this.token = token;
    void (this.adds ? keepToken(token) : setToken(token));
  }

  private close(): void {
    this.panel?.close();
  }

  done({ token, user }: SignInResult): void {
    if (this.over) return;
    // Kept longer, the invitation would also count for the next account made in this browser.
    lsPlain.del(REF);
    if (token !== this.token) this.take(token);
    // Set before closing, because `end` passes it on. With a panel, `close` leads to `end`, so the
    // method returns there and `complete` isn't called twice.
    this.user = user;
    if (this.panel) return this.close();
    this.el.inert = true;
    setTimeout(() => discard(this.el), 450);
    this.end();
  }

  private end(): void {
    this.stopCountdown();
    // This also forgets a code that was waited for, so a reload won't ask for it.
    this.step.abort();
    this.el.classList.add('leave');
    if (this.token) this.complete(this.user, this.token);
  }
}

export function showAuth(complete: Complete, { closable = false, title = '' } = {}): void {
  const screen = new AuthScreen(complete, closable, title);
  screen.show();
  // On a computer, signing in by QR code from the phone is usually quicker.
  if (!closable && window.QuorvexNative?.isDesktop) after(50, () => showQr(screen));
  // Only the whole page remembers codes, so a dialog doesn't look for one. Otherwise the module
  // loads after two seconds, to let a step open without delay; a failure is ignored, as the step
  // imports it again.
  if (!closable && ls.get('code_asked')) void loadSteps().then(({ resumeStep }) => resumeStep(screen));
  else after(2000, () => void loadSteps().catch(ignore));
}
