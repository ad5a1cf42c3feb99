import { own } from '#common/own';
import { type Html, html } from '#kit/html';

/** The states of a hosted bot, in words and colours. */
export const ST_TXT: Record<string, [label: string, colour: string]> = {
  running: ['Работает', 'var(--ok)'],
  starting: ['Запускается…', 'var(--warn)'],
  stopped: ['Остановлен', 'var(--text2)'],
  error: ['Ошибка', 'var(--danger)'],
};

interface Standing {
  status?: string;
  error?: string;
}

/** Unknown states count as stopped. */
export const hostLook = (status?: string): [label: string, colour: string] => own(ST_TXT, status) ?? ST_TXT.stopped;

/** The state in words, with the first `most` letters of the error. */
export const hostWords = ({ status, error }: Standing, most: number): string =>
  `${hostLook(status)[0]}${status === 'error' && error ? ` · ${error.slice(0, most)}` : ''}`;

export const scriptStatus = (info: Standing): Html => html`<span style="color:${hostLook(info.status)[1]}">● ${hostWords(info, 60)}</span>`;
