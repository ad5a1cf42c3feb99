import type { Message } from '#common/types';
import { api } from '#core/api';
import { editMessage } from '#core/messages/loaded';
import { toast } from '#kit/toast';
import { updateRow } from '../list/draw';
import type { ChatView } from '../view';
import { moreOf, setMore } from './more';

function redraw(view: ChatView, message: Message): void {
  if (!view.signal.aborted) updateRow(view, view.message(message.id as number) ?? message);
}

/** The target language: English for a Russian text, Russian for any other. A Latin word of four letters makes a text foreign. */
export const targetOf = (text: string): 'ru' | 'en' => (/[а-яё]/i.test(text) && !/[a-z]{4}/i.test(text) ? 'en' : 'ru');

/** Shows the translation of a message below its text, or hides it. */
export async function translate(view: ChatView, message: Message): Promise<void> {
  const { text } = message;
  const more = moreOf(view, message);
  const show = (changes: object) => {
    setMore(view, message, { ...moreOf(view, message), ...changes });
    redraw(view, message);
  };
  if (more?.source === text) return show({ source: undefined });
  if (!text || !view.row(message.id as number)?.querySelector('.m-text')) return void toast('Нечего переводить');
  show({ source: text, translation: undefined });
  try {
    const translation = await api.post<{ text: string; from?: string }>('/api/translate', { text, to: targetOf(text) });
    // The translation may have been hidden, or requested again for a newer text.
    if (moreOf(view, message)?.source === text) show({ translation });
  } catch (error) {
    if (moreOf(view, message)?.source === text) show({ source: undefined });
    throw error;
  }
}

/** Requests the transcript of a recording. Further calls hide it and show it again. */
export async function transcribe(view: ChatView, message: Message): Promise<void> {
  const { id, chat_id } = message;
  const state = moreOf(view, message)?.transcript;
  if (!id || state === 'waits') return;
  const show = (transcript?: 'waits' | 'hidden') => {
    setMore(view, message, { ...moreOf(view, message), transcript });
    redraw(view, message);
  };
  if (message.transcript) {
    // A transcript that somebody else has requested arrives without a redraw, so the first tap shows it.
    const unseen = !view.drawn.get(id)?.transcript;
    return show(state || unseen ? undefined : 'hidden');
  }
  show('waits');
  try {
    const { text } = await api.post<{ text: string }>(`/api/messages/${id}/transcribe`, {}, { held: true });
    editMessage(chat_id, id, (now) => ({ ...now, transcript: text }));
  } finally {
    show();
  }
}
