/*
 * Asks for the app's code on a full code pad, either to unlock or to choose a new one. Both
 * functions wrap the pad in a promise that is settled by the pad's callbacks. askAppCode can only
 * end in success, while chooseCode gives null on cancel.
 */
import { openCodePad } from '#components/codepad';
import { forgetFails, tryPin } from '#core/account/appcode';
import { lockCfg } from '#core/account/applock';
import { askBiometric, bioAvailable } from '#core/account/biometrics';
import { after } from '#core/async';
import { logoSvg } from '#kit/logo';
import { haptic } from '#kit/touch';

const LENGTH = 4;

/** Asks for the code until it is correct. Nothing else can be used meanwhile. */
export const askAppCode = (): Promise<true> =>
  new Promise((resolve) => {
    const open = () => {
      // A fingerprint may be accepted after the code has already closed the pad; this makes the
      // late call do nothing.
      if (pad.signal.aborted) return;
      forgetFails();
      pad.close();
      resolve(true);
    };
    const look = () => askBiometric('Вход в Vantiro', open);
    const byFinger = !!lockCfg()?.bio && bioAvailable();
    const pad = openCodePad({
      level: 'app lock',
      hides: true,
      sign: logoSvg(64),
      title: 'Введите код-пароль',
      text: 'Vantiro защищён код-паролем',
      length: LENGTH,
      way: byFinger ? { label: 'Отпечаток пальца', fingerprint: true, run: look } : undefined,
      submit(code, pad) {
        const wrong = tryPin(code);
        if (wrong) return pad.reject(wrong);
        haptic(15);
        open();
      },
    });
    if (byFinger) after(400, look, pad.signal);
  });

/** Asks for a new code, twice. Null when the user cancels. */
export const chooseCode = (): Promise<string | null> =>
  new Promise((resolve) => {
    const title = 'Придумайте код-пароль';
    let first = '';
    const end = (code: string | null) => {
      pad.close();
      resolve(code);
    };
    const cancel = () => end(null);
    const pad = openCodePad({
      level: 'app lock',
      sign: logoSvg(64),
      title,
      text: '4 цифры для входа в приложение',
      length: LENGTH,
      way: { label: 'Отмена', run: cancel },
      onBack: cancel,
      submit(code, pad) {
        // first is '' until a code is entered, so a full code can't match at once. 1234 twice ends
        // with 1234; 1234 and then 5678 clears first and starts over.
        if (code === first) return end(code);
        const again = !first;
        first = again ? code : '';
        pad.ask(again ? 'Повторите код-пароль' : title);
        if (!again) pad.reject('Коды не совпали — попробуйте ещё раз');
      },
    });
  });
