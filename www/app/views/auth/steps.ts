import { pwProblem } from '#common/account/password';
import { CODE_LIVES, LENGTHS } from '#common/limits';
import type { EmailCode, Me, SignInResult, TwoFactor } from '#common/types';
import { codeField } from '#components/codefield';
import { postAuth } from '#core/account/auth';
import { api } from '#core/api';
import { ls } from '#core/ls';
import { busy, showError } from '#kit/actions';
import { choices, segmented } from '#kit/choices';
import { birthField } from '#kit/datepick';
import { promptDlg } from '#kit/dialog';
import { $, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { toast } from '#kit/toast';
import type { AuthScreen } from './screen';
import { shake } from './shake';

interface CodeStep<A> {
  icon?: IconName;
  title: string;
  text: Html;
  submit: (code: string, step: HTMLElement) => Promise<A>;
  resend?: () => Promise<unknown>;
  /** Fields below the code, as for a new password. */
  extra?: Html;
  onOk: (answer: A) => void;
  /** A normal text field in place of the six cells. */
  plain?: boolean;
  /** The service's answer that requires this code. */
  asked?: EmailCode | TwoFactor;
}

const WAITING = 'code_asked';

/** Remembers a requested code. To read the mail, users leave the page, and phones may reload it meanwhile: the step comes back then. */
function stay(asked: EmailCode | TwoFactor, signal: AbortSignal): void {
  if (signal.aborted) return;
  ls.set(WAITING, { asked, until: Date.now() + CODE_LIVES });
  signal.addEventListener('abort', () => ls.del(WAITING));
}

/** Shows the step for a code that was requested before a reload. */
export function resumeStep(screen: AuthScreen): void {
  const { asked, until = 0 } = ls.get<{ asked?: EmailCode | TwoFactor; until?: number }>(WAITING, {}) ?? {};
  if (asked && until > Date.now()) askCode(screen, asked);
}

const stepHead = (name: IconName, title: string, text: Html | string): Html =>
  html`<span class="auth-tile">${icon(name, 34)}</span><h2>${title}</h2><p class="auth-lead">${text}</p>`;

/** Focuses a field after the step's animation, unless the user is already in another one. */
const focusSoon = (field: HTMLInputElement, ms: number): void => {
  setTimeout(() => {
    if (!field.form?.contains(document.activeElement)) field.focus();
  }, ms);
};

/** A step with a code to type. */
export function codeStep<A>(screen: AuthScreen, options: CodeStep<A>): HTMLElement {
  const step = h<HTMLFormElement>(html`
    <form class="auth-form auth-step" novalidate>
      ${stepHead(options.icon ?? 'shield', options.title, options.text)}
      ${options.extra}
      <p class="hint error" role="alert"></p>
      <button class="btn primary wide">Подтвердить</button>
      <div class="auth-swap">
        ${options.resend && html`<button type="button" class="btn ghost small" data-id="resend">Отправить код ещё раз</button><span>·</span>`}
        <button type="button" class="btn ghost small" data-id="back">Назад</button>
      </div>
    </form>`);
  const button = $<HTMLButtonElement>('.primary', step)!;
  const error = $('.hint', step)!;

  const confirm = () => {
    error.textContent = '';
    return busy(button, async () => {
      try {
        options.onOk(await options.submit(input.value.trim(), step));
      } catch (problem) {
        error.textContent = (problem as Error).message;
        shake(step);
        // All six cells are full, so the next digit has to replace them.
        if (!options.plain && document.activeElement === input) input.select();
      }
    });
  };

  step.onsubmit = (event) => {
    event.preventDefault();
    void confirm();
  };
  const { el, input } = codeField({ plain: options.plain, whole: () => options.extra || void confirm() });
  $('.auth-lead', step)!.after(el);
  $('[data-id="back"]', step)!.onclick = () => screen.closeStep();
  const resend = $('[data-id="resend"]', step);
  if (resend) resend.onclick = () => void options.resend?.().then(() => toast('Код отправлен'), showError);

  const signal = screen.showStep(step);
  if (options.asked && !screen.adds) stay(options.asked, signal);
  focusSoon(input, 100);
  return step;
}

/** Shows the step for the code that the service requires. */
export const askCode = (screen: AuthScreen, asked: EmailCode | TwoFactor): void =>
  'need_2fa' in asked ? twoFactor(screen, asked) : confirmEmail(screen, asked);

/** Confirms the mail address of a new account, which exists only afterwards. */
function confirmEmail(screen: AuthScreen, asked: EmailCode): void {
  const { ticket, email } = asked;
  codeStep(screen, {
    asked,
    icon: 'mail',
    title: 'Подтвердите почту',
    text: html`Мы отправили 6-значный код на <b>${email}</b>. Введите его, чтобы завершить регистрацию. Письмо может попасть в «Спам».`,
    submit: (code) => postAuth<{ token: string }>('register/confirm', { ticket, code }),
    resend: () => postAuth('register/resend', { ticket }),
    onOk: ({ token }) => profileStep(screen, token),
  });
}

/** The code can only come from an authenticator app or the backup codes. */
const onlyApp = ({ email, online, totp }: TwoFactor): boolean => !!totp && !email && !online;

/** The text that says where the code was sent. */
function whereSent(answer: TwoFactor): Html {
  if (onlyApp(answer)) return html`Введите код из приложения-аутентификатора или резервный код.`;
  const { email, online, totp } = answer;
  const devices = 'в чат «Vantiro · Безопасность» на ваших устройствах';
  const sent = email
    ? html`Мы отправили код на почту <b>${email}</b>${online && ` и ${devices}`}.`
    : online
      ? html`Мы отправили код на ваши другие устройства — в чат «Vantiro · Безопасность».`
      : html`Код отправлен ${devices}.`;
  if (totp) return html`${sent} Можно ввести код из приложения-аутентификатора или резервный код.`;
  return email ? sent : html`${sent} Подойдёт и резервный код.`;
}

function twoFactor(screen: AuthScreen, answer: TwoFactor): void {
  const { ticket, email, totp } = answer;
  codeStep(screen, {
    asked: answer,
    icon: email ? 'mail' : 'shield',
    title: 'Подтвердите вход',
    text: whereSent(answer),
    // Backup codes don't fit into the six cells.
    plain: totp || !email,
    submit: (code) => postAuth<SignInResult>('2fa', { ticket, code }),
    resend: onlyApp(answer) ? undefined : () => postAuth('2fa/resend', { ticket }),
    onOk: (result) => screen.done(result),
  });
}

export async function resetPassword(screen: AuthScreen): Promise<void> {
  const typed = screen.form.username.value.trim();
  const login = typed || (await promptDlg('Восстановление пароля', '', 'Логин или почта'));
  if (!login) return;
  screen.setError('');
  const sent = await busy(screen.button('forgot'), () =>
    postAuth<{ ticket: string; email: string }>('reset', { login }).catch((error) => screen.fail(error.message)),
  );
  if (!sent) return;
  codeStep(screen, {
    icon: 'key',
    title: 'Новый пароль',
    text: html`Код отправлен на <b>${sent.email}</b>. Введите его и придумайте новый пароль.`,
    // Password managers need the hidden username to know whose password this is.
    extra: html`<input hidden autocomplete="username" value="${login}"><label class="field"><input name="password" type="password" autocomplete="new-password" placeholder=" "><span class="field-name">Новый пароль</span></label>`,
    submit: async (code, step) => {
      const password = $<HTMLInputElement>('[name="password"]', step)!.value;
      const problem = pwProblem(password);
      if (problem) throw new Error(problem);
      return postAuth<SignInResult | TwoFactor>('reset/confirm', { ticket: sent.ticket, code, password });
    },
    onOk: (answer) => ('need_2fa' in answer ? twoFactor(screen, answer) : screen.done(answer)),
  });
}

const GENDERS = [
  { value: 'm', label: 'Мужской' },
  { value: 'f', label: 'Женский' },
];

/** The last step of a sign-up. The account already exists: closing the page here leaves the user signed in. */
export function profileStep(screen: AuthScreen, token: string): void {
  if (screen.over) return;
  screen.take(token);
  const step = h<HTMLFormElement>(html`
    <form class="auth-form auth-step" novalidate>
      ${stepHead('user', 'Расскажите о себе', 'Так друзья смогут вас узнать. Фамилию и дату рождения можно не указывать.')}
      <label class="field"><input name="first" maxlength="${LENGTHS.realName}" autocomplete="given-name" placeholder=" "><span class="field-name">Имя</span></label>
      <label class="field"><input name="last" maxlength="${LENGTHS.realName}" autocomplete="family-name" placeholder=" "><span class="field-name">Фамилия (необязательно)</span></label>
      <div class="auth-gender"><span aria-hidden="true">Пол</span>${segmented('Пол', GENDERS)}</div>
      <p class="hint error" role="alert"></p>
      <button class="btn primary wide">Подтвердить</button>
    </form>`);
  const birth = birthField();
  $('.auth-gender', step)!.before(birth);
  const button = $<HTMLButtonElement>('.primary', step)!;
  const error = $('.hint', step)!;
  const gender = choices($('.segmented', step)!, () => {});

  step.onsubmit = async (event) => {
    event.preventDefault();
    if (button.disabled) return;
    const text = (name: string): string => step[name].value.trim();
    error.textContent = text('first') ? (gender.value ? '' : 'Выберите пол') : 'Введите имя';
    if (error.textContent) return;
    await busy(button, async () => {
      try {
        const profile = {
          name: `${text('first')} ${text('last')}`.trim(),
          gender: gender.value,
          ...(birth.value && { birth_date: birth.value }),
        };
        screen.done({ token, user: await api.patch<Me>('/api/me', profile, { token }) });
      } catch (problem) {
        error.textContent = (problem as Error).message;
      }
    });
  };

  screen.showStep(step, false);
  focusSoon(step.first, 150);
}
