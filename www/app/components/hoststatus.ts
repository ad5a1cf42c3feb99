import { own } from '#common/own';
import { type Html, html } from '#kit/html';

/** How a bot can stand whose code the service runs: the word for it, and its colour. */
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

/** A status that nobody knows counts as standing still. */
export const hostLook = (status?: string): [label: string, colour: string] => own(ST_TXT, status) ?? ST_TXT.stopped;

/** In words, with so many letters of what went wrong. */
export const hostWords = ({ status, error }: Standing, most: number): string =>
  `${hostLook(status)[0]}${status === 'error' && error ? ` · ${error.slice(0, most)}` : ''}`;

/** One line in the colour of the status. */
export const scriptStatus = (info: Standing): Html => html`<span style="color:${hostLook(info.status)[1]}">● ${hostWords(info, 60)}</span>`;
