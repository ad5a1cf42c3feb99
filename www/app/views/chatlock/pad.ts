import { quoted } from '#common/format';
import type { Chat } from '#common/types';
import { openCodePad } from '#components/codepad';
import { askBiometric, bioAvailable } from '#core/account/biometrics';
import { type ApiError, api } from '#core/api';
import { ls } from '#core/ls';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { haptic } from '#kit/touch';
import { openWindow } from './opened';
import { isUnlocked } from './window';

const SIGN = html`<span class="pin-tile">${icon('lockFill', 34)}</span>`;

const BIO = 'chatlock_bio';
/** Whether fingerprint or face open protected chats on this device. */
export const bioEnabled = (): boolean => ls.get(BIO, false) && bioAvailable();
export const setBio = (on: boolean): void => ls.set(BIO, on);

interface Question {
  title?: string;
  text?: string;
  /** The number of digits, if known. */
  length?: number;
}

/** The code, true when fingerprint or face were accepted instead, or null when the user has cancelled. */
type Answer = string | true | null;

function pinPad({ title = 'Введите код для чатов', text = 'Чат защищён паролем', length }: Question, test: boolean, finger: boolean) {
  return new Promise<Answer>((resolve) => {
    const end = (answer: Answer) => {
      if (pad.signal.aborted) return;
      if (answer && test) openWindow();
      pad.close();
      resolve(answer);
    };
    const cancel = () => end(null);
    const look = () => askBiometric('Открыть защищённый чат', () => end(true));
    const pad = openCodePad({
      level: 'chat code',
      sign: SIGN,
      title,
      text,
      length,
      way: finger ? { label: 'Отпечаток пальца', fingerprint: true, run: look } : { label: 'Отмена', run: cancel },
      forgot() {
        cancel();
        void import('./code').then(({ forgotFlow }) => forgotFlow());
      },
      onBack: cancel,
      // The system's dialog waits until the application's own lock is open.
      onTop: () => finger && setTimeout(() => pad.signal.aborted || look(), 350),
      async submit(code, pad) {
        if (!test) return end(code);
        try {
          await api.post('/api/chatlock/verify', { pin: code }, { signal: pad.signal });
          haptic(15);
          end(code);
        } catch (error) {
          const { status = 0, message } = error as ApiError;
          pad.reject(status === 403 ? 'Неверный код' : message);
        }
      },
    });
  });
}

/** Asks for the code and has the service check it. Fingerprint and face aren't accepted. */
export const askChatsCode = (question: Question): Promise<string | null> => pinPad(question, true, false) as Promise<string | null>;

/** Asks for a code without checking it, for a new one or one that is checked later. */
export const typeCode = (question: Question): Promise<string | null> => pinPad(question, false, false) as Promise<string | null>;

/** Asks for the code unless the protected chats are open. Fingerprint and face are accepted if the user has switched that on. */
export async function ensureUnlocked({ locked, hidden, title }: Chat): Promise<boolean> {
  if (!(locked || hidden) || isUnlocked()) return true;
  return !!(await pinPad({ text: hidden ? 'Скрытый чат' : `${quoted(title || 'Чат')} защищён паролем` }, true, bioEnabled()));
}
