import { isKind } from '#common/messages/content';
import { own } from '#common/own';
import type { Message } from '#common/types';
import { state } from '#core/state';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { typingDots } from '#kit/people';
import type { ChatView } from '../view';

/** The translation and transcript that the user has asked for. Kept apart from the row, which is redrawn with every reaction. */
export interface More {
  /** The translated text. After an edit, it no longer matches the message, and the translation is dropped. */
  source?: string;
  /** Missing while the request is on its way. */
  translation?: { text: string; from?: string };
  /** The transcript is on its way, or the user has hidden it. */
  transcript?: 'waits' | 'hidden';
}

const wanted = new WeakMap<ChatView, Map<number, More>>();

export function moreOf(view: ChatView, { id }: Pick<Message, 'id'>): More | undefined {
  return wanted.get(view)?.get(id as number);
}

export function setMore(view: ChatView, { id }: Pick<Message, 'id'>, more: More): void {
  const known = wanted.get(view) ?? new Map<number, More>();
  wanted.set(view, known.set(id as number, more));
}

/** The names of languages in the genitive, as they follow "с". */
const LANGS: Record<string, string> = {
  en: 'английского',
  ru: 'русского',
  uk: 'украинского',
  de: 'немецкого',
  fr: 'французского',
  es: 'испанского',
  it: 'итальянского',
  tr: 'турецкого',
  zh: 'китайского',
  'zh-CN': 'китайского',
  ja: 'японского',
  ko: 'корейского',
  ar: 'арабского',
  pl: 'польского',
  kk: 'казахского',
  uz: 'узбекского',
  be: 'белорусского',
  pt: 'португальского',
};

export function translationHtml(view: ChatView, message: Message): Html | null {
  const more = moreOf(view, message);
  if (more?.source === undefined || more.source !== message.text) return null;
  const { translation } = more;
  if (!translation) return html`<div class="m-more"><header>${icon('globe', 13)}Перевод…</header></div>`;
  const { text, from } = translation;
  return html`<div class="m-more"><header>${icon('globe', 13)}Перевод${from && ` с ${own(LANGS, from) ?? from}`}<button data-act="untranslate">скрыть</button></header>${text}</div>`;
}

/** Whether the menu offers a transcript, or to hide it. */
export const canTranscribe = (message: Message): boolean =>
  isKind(message, 'voice', 'videonote') &&
  !!message.id &&
  !message.__enc &&
  !message.media?.once &&
  !!(state.me?.transcribes || message.known_words || message.transcript);

export function transcriptHtml(view: ChatView, message: Message): Html | null {
  const state = moreOf(view, message)?.transcript;
  if (state === 'waits') return html`<div class="m-more" role="status" aria-label="Расшифровываем">${typingDots}</div>`;
  return message.transcript && state !== 'hidden' ? html`<div class="m-more">${message.transcript}</div>` : null;
}
