/*
 * Runs a form of two steps, address and code, in a gate over the application. send requests the
 * letter and moves on to the code step; confirm posts the code and stores the returned user. Each
 * way out goes through end, which closes the gate and settles the promise that all callers share.
 * The gate's signal ends requests, timers and the bus listener with it.
 */
import { LENGTHS } from '#common/limits';
import type { Me } from '#common/types';
import { codeField } from '#components/codefield';
import { keepMe } from '#core/account/me';
import { ApiError, api } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { field } from '#kit/form';
import { openGate } from '#kit/gate';
import { $, fill, h, html } from '#kit/html';
import { logoSvg } from '#kit/logo';
import { toast } from '#kit/toast';
import './gates.css';

/**
 * The first set is for a gate that the user must pass, the second for one opened by choice, where
 * leaving only closes it.
 */
const WORDS = {
  must: {
    title: 'Привяжите почту',
    text: 'Теперь в Vantiro вход подтверждается кодом из письма — так ваш аккаунт защищён от взлома, а пароль можно восстановить. Укажите свою почту.',
    leave: 'Выйти из аккаунта',
  },
  may: { title: 'Почта аккаунта', text: 'На почту приходят коды для входа и восстановления пароля.', leave: 'Закрыть' },
};

/** The open form. Further callers wait for its end. */
let up: Promise<boolean> | undefined;

/** Asks for a mail address and for the code sent to it. Resolves with false when the user has signed out instead. */
export function emailGate({ closable = false } = {}): Promise<boolean> {
  // While a form is open, the closable of a further caller has no effect: it gets the promise of
  // the first. Clearing it at the end lets a later call open a new form.
  up ??= ask(closable).finally(() => {
    up = undefined;
  });
  return up;
}

const ask = (closable: boolean): Promise<boolean> =>
  new Promise((resolve) => {
    const words = WORDS[closable ? 'may' : 'must'];
    const el = h(html`
      <section aria-label="${words.title}">
        ${logoSvg(78)}<h1>${words.title}</h1><p class="mail-text">${words.text}</p>
        <form class="mail-step" novalidate>
          ${field('email', 'Электронная почта', { type: 'email', max: LENGTHS.email, value: state.me?.email, autocomplete: 'email', plain: true })}
          ${state.me?.email && field('password', 'Пароль от аккаунта', { type: 'password', autocomplete: 'current-password' })}
          <p class="hint error" role="alert"></p>
          <button class="btn primary wide">Получить код</button>
        </form>
        <form class="mail-step" novalidate hidden>
          <p class="hint error" role="alert"></p>
          <button class="btn primary wide">Подтвердить</button>
          <div class="mail-ways">
            <button type="button" class="btn ghost small" data-act="again">Отправить ещё раз</button>
            <button type="button" class="btn ghost small" data-act="other">Другая почта</button>
          </div>
        </form>
        <button type="button" class="btn ghost" data-act="leave">${words.leave}</button>
      </section>`);
    const [addressStep, codeStep] = el.querySelectorAll('form');
    const address = $<HTMLInputElement>('input', addressStep)!;
    // confirm is defined further down, so it must be called through a function and not passed
    // directly.
    const code = codeField({ label: 'Код из письма', whole: () => void confirm() });
    codeStep.prepend(code.el);
    const { close, signal } = openGate(el, {
      level: 'mail',
      field: address,
      // Back leads from the code to the address, and from the address out. A gate that must be
      // passed does neither.
      onBack: () => closable && (codeStep.hidden ? end() : other()),
    });
    const end = (stays = true) => {
      close();
      resolve(stays);
    };
    const before = state.me?.email;
    let mailed = '';
    // Can be reached twice for one success, from the bus when keepMe changes the profile and then
    // from confirm. The aborted signal stops the second, so the toast shows once.
    const bound = () => {
      if (signal.aborted) return;
      end();
      toast('Почта привязана ✓');
    };

    const fail = (step: HTMLFormElement, message: string) => {
      $('.hint', step)!.textContent = message;
    };
    const show = (step: HTMLFormElement, input: HTMLInputElement) => {
      for (const other of [addressStep, codeStep]) other.hidden = other !== step;
      after(100, () => input.focus(), signal);
    };

    const other = () => {
      $('.mail-text', el)!.textContent = words.text;
      show(addressStep, address);
    };

    /** Requests the mail with the code. Errors show in the present step. */
    const send = (step: HTMLFormElement, button: HTMLElement) =>
      busy(button, async () => {
        fail(step, '');
        try {
          // The password field exists only if the account had an address when the form opened;
          // otherwise this is undefined.
          const asked = { email: address.value.trim(), password: $<HTMLInputElement>('[name="password"]', addressStep)?.value };
          const { email } = await api.post<{ email: string }>('/api/me/email', asked, { signal });
          mailed = email;
          fill($('.mail-text', el)!, html`Мы отправили код на <b>${email}</b>. Если письма нет — проверьте папку «Спам».`);
          code.input.value = '';
          // Setting value from a script fires no input event, so the code field's listeners are
          // told by hand that it is empty.
          code.input.dispatchEvent(new Event('input'));
          show(codeStep, code.input);
        } catch (error) {
          if (signal.aborted) return;
          fail(step, (error as Error).message);
          const down = error instanceof ApiError && error.data?.mail_down;
          // Looks within the failed step only, so each step can get one such button, however often
          // the mail fails.
          if (down && !$('[data-act="skip"]', step))
            step.append(h(html`<button type="button" class="btn wide" data-act="skip">Продолжить без почты</button>`));
        }
      });

    const confirm = () =>
      busy($('.primary', codeStep), async () => {
        fail(codeStep, '');
        try {
          const { user } = await api.post<{ user: Me }>('/api/me/email/confirm', { code: code.input.value.trim() }, { signal });
          keepMe(user);
          bound();
        } catch (error) {
          if (!signal.aborted) fail(codeStep, (error as Error).message);
        }
      });

    // The address may have been confirmed on another device, or here with a lost answer.
    const isBound = () => (closable ? !!mailed && mailed !== before && mailed === state.me?.email : state.me?.mail_required === false);
    // A required gate ends once mail_required is false. One opened by choice ends when the profile
    // takes the address just mailed, provided it differs from the one at the start; asking for the
    // same address again can end only through confirm.
    bus.on('me:changed', () => isBound() && bound(), { signal });
    addressStep.onsubmit = (event) => {
      event.preventDefault();
      void send(addressStep, $('.primary', addressStep)!);
    };
    codeStep.onsubmit = (event) => {
      event.preventDefault();
      void confirm();
    };
    onActs(el, {
      again: (button) => send(codeStep, button),
      other,
      skip: () => end(),
      leave() {
        // Closing by choice counts as staying and gives true. In the required gate this gives
        // false, on which afterBoot stops, and then signs the user out.
        end(closable);
        if (!closable) bus.emit('logout');
      },
    });
  });
