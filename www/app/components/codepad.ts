import { LENGTHS } from '#common/limits';
import { after } from '#core/async';
import { openGate } from '#kit/gate';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { haptic } from '#kit/touch';
import './codepad.css';

/** The shortest code. */
const SHORTEST = 4;

interface CodePadOptions {
  level: 'chat code' | 'app lock';
  /** The application isn't drawn beneath. */
  hides?: boolean;
  /** Stands above the title. */
  sign?: Html;
  title: string;
  text: string;
  /** With a length, the code is tried as soon as it is complete. Otherwise the pad has a button. */
  length?: number;
  /** The key beside the 0. */
  way?: { label: string; fingerprint?: boolean; run(): void };
  forgot?(): void;
  /** Escape or the back gesture. Without it, the pad stays. */
  onBack?(): void;
  /** Called when nothing covers the pad any more, or from the start. */
  onTop?(): void;
  /** Tries a code. The pad ignores input until it is done. */
  submit(code: string, pad: CodePad): unknown;
}

export interface CodePad {
  signal: AbortSignal;
  close(): void;
  /** Shows that the code was wrong. */
  reject(message: string): void;
  /** Clears the pad and changes its title. */
  ask(title: string): void;
}

const key = (sign: string): Html => html`<button type="button" class="icon-btn" data-key="${sign}">${sign}</button>`;

/** Asks for a code of digits over the whole window. It works by touch and keyboard. */
export function openCodePad(options: CodePadOptions): CodePad {
  const { sign, title, text, length, way, forgot, submit } = options;
  const el = h(html`
    <section aria-label="${title}">
      ${sign}<h1>${title}</h1><p>${text}</p>
      <div class="pin-dots" role="img"></div>
      <p class="pin-hint" role="alert"></p>
      <p class="unseen" role="status"></p>
      ${forgot && html`<button type="button" class="btn ghost small" data-key="forgot">Забыли код?</button>`}
      <div class="pin-pad">
        ${[...'123456789'].map(key)}
        ${
          way
            ? html`<button type="button" class="icon-btn plain${way.fingerprint && ' way'}" data-key="way" ${way.fingerprint && html`aria-label="${way.label}"`}>${way.fingerprint ? icon('fingerprint', 30) : way.label}</button>`
            : html`<span></span>`
        }
        ${key('0')}
        <button type="button" class="icon-btn plain" data-key="Backspace" aria-label="Стереть">${icon('back')}</button>
      </div>
      ${!length && html`<button type="button" class="btn primary" data-key="Enter" disabled>Готово</button>`}
    </section>`);
  const [dots, hint, done] = [$('.pin-dots', el)!, $('.pin-hint', el)!, $<HTMLButtonElement>('[data-key="Enter"]', el)];
  const spoken = $('.unseen', el)!;
  let code = '';
  let trying = false;
  let stopShaking = () => {};

  const paint = () => {
    stopShaking();
    dots.classList.remove('wrong');
    const places = Math.max(length ?? SHORTEST, code.length);
    fill(dots, html`${Array.from({ length: places }, (_, at) => html`<i class="${at < code.length && 'on'}"></i>`)}`);
    dots.ariaLabel = `Введено цифр: ${code.length}`;
    if (code) spoken.textContent = dots.ariaLabel;
    if (done) done.disabled = code.length < SHORTEST;
  };

  const send = async () => {
    if (trying || signal.aborted || code.length < (length ?? SHORTEST)) return;
    trying = true;
    el.ariaBusy = 'true';
    done?.classList.add('busy');
    try {
      await submit(code, pad);
    } finally {
      trying = false;
      el.ariaBusy = null;
      done?.classList.remove('busy');
    }
  };

  const type = (digit: string) => {
    if (trying || code.length >= (length ?? LENGTHS.chatCode)) return;
    haptic(6);
    code += digit;
    paint();
    // Shows the last dot for a moment.
    if (code.length === length) after(120, () => void send(), signal);
  };

  const press = (sign: string) => {
    if (/^\d$/.test(sign)) type(sign);
    else if (sign === 'Backspace') {
      if (trying) return;
      code = code.slice(0, -1);
      paint();
    } else if (sign === 'Enter') void send();
    else if (sign === 'way') way?.run();
    else if (sign === 'forgot') forgot?.();
  };

  const { signal, close } = openGate(el, {
    ...options,
    onKey(event) {
      const { key, ctrlKey, metaKey, altKey } = event;
      // Enter presses a button that has the focus.
      const pressed = key === 'Enter' && document.activeElement?.matches('button');
      if (pressed || ctrlKey || metaKey || altKey || !/^(?:\d|Backspace|Enter)$/.test(key)) return;
      // If the pad closes at once, the key must not press the button that gets the focus back.
      event.preventDefault();
      press(key);
    },
  });
  // Keeps the focus off tapped keys, which the keyboard's Enter would press again.
  el.addEventListener('mousedown', (event) => event.preventDefault());
  el.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-key]');
    if (button) press(button.dataset.key!);
  });

  const pad: CodePad = {
    signal,
    close,
    reject(message) {
      haptic([30, 50, 30]);
      hint.textContent = message;
      dots.classList.add('wrong');
      code = '';
      if (done) done.disabled = true;
      stopShaking = after(300, paint, signal);
    },
    ask(title) {
      $('h1', el)!.textContent = spoken.textContent = title;
      hint.textContent = '';
      code = '';
      paint();
    },
  };
  paint();
  return pad;
}
