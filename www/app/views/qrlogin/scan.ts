/*
 * Gets the code from a computer's screen and hands it on for confirmation. `scanAndConfirm`
 * prefers the native scanner, then the camera if codes can be detected there, then typing, which
 * also serves as the way out of the other two. Without a code the flow ends and nothing is
 * confirmed.
 */
import { hasNative } from '#core/platform';
import { modal } from '#kit/dialog';
import { $, html } from '#kit/html';
import { toast } from '#kit/toast';
import { cameraCode, hasDetector } from './camera';
import { confirmCode } from './confirm';
import { parseQr } from './parse';
import './qrlogin.css';

const PROMPT = 'Наведите камеру на QR-код на экране компьютера';

/** Opens the scanner of the Android application. */
function nativeCode(): Promise<string | null> {
  return new Promise((resolve) => {
    // Has to be in place before the scanner opens, because the answer comes through this global.
    // It removes itself, so one scan gives one answer.
    window.quorvexQrResult = (text) => {
      delete window.quorvexQrResult;
      const code = text ? parseQr(text) : null;
      // An empty answer means that there was no scan, and passes without a message.
      if (text && !code) toast('Это не QR-код для входа в Vantiro');
      resolve(code);
    };
    try {
      window.QuorvexNative?.scanQr?.(PROMPT);
    } catch {
      // No answer will come after a failed call, so the user types the code instead.
      delete window.quorvexQrResult;
      resolve(typedCode());
    }
  });
}

export async function typedCode(): Promise<string | null> {
  const text = await modal({
    title: 'Код с экрана компьютера',
    text: 'Введите код, который показан под QR-кодом на компьютере.',
    html: html`<label class="field qr-field"><input maxlength="11" placeholder=" " autocomplete="off" autocapitalize="characters" spellcheck="false"><span class="field-name">Код, например ABCDE-FGH23</span></label>`,
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Далее', cls: 'primary', collect: (dialog) => $<HTMLInputElement>('input', dialog)!.value.trim() },
    ],
  });
  const code = text ? parseQr(text) : null;
  if (text && !code) toast('Неверный код');
  return code;
}

export async function scanAndConfirm(): Promise<void> {
  const code = hasNative('scanQr') ? await nativeCode() : (await hasDetector()) ? await cameraCode(PROMPT, typedCode) : await typedCode();
  if (code) await confirmCode(code);
}
