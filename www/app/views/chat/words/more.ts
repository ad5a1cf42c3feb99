import { isKind } from '#common/messages/content';
import { own } from '#common/own';
import type { Message } from '#common/types';
import { state } from '#core/state';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { typingDots } from '#kit/people';
import type { ChatView } from '../view';

/** What the reader wants to see under the words of a message. It outlives the row, which any reaction draws anew. */
export interface More {
  /** The text that was translated: after an edit the translation is none. */
  source?: string;
  /** Absent while it is on its way. */
  translation?: { text: string; from?: string };
  /** What was said is on its way, or not wanted for now. */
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

/** How the language of a text is called after "с". */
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

/** Whether what a recording says can be read, or is shown already and can be hidden. */
export const canTranscribe = (message: Message): boolean =>
  isKind(message, 'voice', 'videonote') &&
  !!message.id &&
  !message.__enc &&
  !message.media?.once &&
  !!(state.me?.transcribes || message.known_words || message.transcript);

/** What was said in a recording, under its player. */
export function transcriptHtml(view: ChatView, message: Message): Html | null {
  const state = moreOf(view, message)?.transcript;
  if (state === 'waits') return html`<div class="m-more" role="status" aria-label="Расшифровываем">${typingDots}</div>`;
  return message.transcript && state !== 'hidden' ? html`<div class="m-more">${message.transcript}</div>` : null;
}
