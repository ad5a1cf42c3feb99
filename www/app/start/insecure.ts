/**
 * Puts refusing functions in place of the browser's media devices. A caller that asks for the
 * microphone gets a rejected promise at once, while a dialog explains the reason and offers the
 * https address if that answers.
 */
const SITE = window.QUORVEX_SERVERS?.[1];

/** Explains why the microphone doesn't work, with a link to the https address. */
async function explain(): Promise<void> {
  const { modal } = await import('#kit/dialog');
  const why =
    'Браузер разрешает микрофон и камеру только на сайтах с https. Сейчас веб-версия открыта по обычному адресу, поэтому голосовые, кружки и звонки недоступны.';
  const title = 'Нужен защищённый адрес';
  // True only if the address is set and its JSON has `ok: true` within five seconds. A timeout, a
  // network error or an answer that isn't JSON counts as false.
  const works =
    !!SITE &&
    (await fetch(`${SITE}/api/health`, { cache: 'no-store', signal: AbortSignal.timeout(5000) })
      .then((answer) => answer.json())
      .then((info) => info.ok === true)
      .catch(() => false));
  if (!works) {
    const soon = SITE
      ? `Скоро всё заработает на ${SITE}. А пока используйте приложение для Android.`
      : 'Используйте приложение для Android.';
    await modal({ title, text: `${why}\n\n${soon}`, buttons: [{ label: 'Понятно', value: null, cls: 'primary' }] });
    return;
  }
  const go = await modal<boolean>({
    title,
    text: `${why}\n\nОткройте защищённую версию — там всё работает.`,
    buttons: [
      { label: 'Закрыть', value: false },
      { label: 'Открыть https', value: true, cls: 'primary' },
    ],
  });
  // Closing the dialog leaves the page as it is. The path is carried over to the other address.
  if (go) location.href = SITE + location.pathname;
}

const refuse = (): Promise<never> => {
  // Not awaited, so the caller's own error handling needn't wait for the dialog. `NotAllowedError`
  // is also what browsers give when the user denies access.
  void explain();
  return Promise.reject(new DOMException('Нужен защищённый адрес (https)', 'NotAllowedError'));
};

/** Replaces camera and microphone on pages over http by functions that explain what is missing. */
export function guardMedia(): void {
  const stand = {
    getUserMedia: refuse,
    getDisplayMedia: refuse,
    // An empty list lets code that looks for devices find none instead of failing.
    enumerateDevices: () => Promise.resolve([]),
    addEventListener: () => {},
    removeEventListener: () => {},
  };
  try {
    Object.defineProperty(navigator, 'mediaDevices', { value: stand, configurable: true });
  } catch {}
}
