import { api } from '#core/api';
import { plural } from '#core/format';
import { editMessage, findMessage } from '#core/loaded';
import { isMe } from '#core/state';
import type { Message, PollMedia, PollOption } from '#core/types';
import { busy } from '#kit/actions';
import { type Html, html } from '#kit/html';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { updateRow } from '../list/draw';
import type { ChatView } from '../view';
import './polls.css';

type Poll = Message<'poll'>;

/** The right answers that were told, by message. Later copies of a quiz come without them. */
const answers = new Map<number | null, Pick<PollMedia, 'correct' | 'explanation'>>();

function answerOf({ id, media }: Poll): Pick<PollMedia, 'correct' | 'explanation'> | undefined {
  if (!media?.quiz) return undefined;
  if (typeof media.correct === 'number') answers.set(id, { correct: media.correct, explanation: media.explanation });
  return answers.get(id);
}

const votesOf = ({ votes = [] }: PollOption): number[] => votes;
const isMine = (option: PollOption): boolean => votesOf(option).some((id) => isMe({ id }));

/** The shares that a poll showed last, so that its bars grow from there and only when they change. */
const shown = new Map<number | null, string>();

function kindOf({ quiz, anonymous }: PollMedia, voters: number): string {
  if (!quiz) return `${anonymous ? 'Анонимный опрос' : 'Опрос'} · ${plural(voters, 'голос', 'голоса', 'голосов')}`;
  return `🧠 ${anonymous ? 'Анонимная викторина' : 'Викторина'} · ${plural(voters, 'ответ', 'ответа', 'ответов')}`;
}

/** A poll or quiz, as far as the signed-in user may see into it. */
export function pollHtml(message: Poll): Html {
  const media = message.media ?? {};
  const { question, options = [], quiz } = media;
  const voters = new Set(options.flatMap(votesOf)).size;
  const voted = options.some(isMine);
  const answer = answerOf(message);
  const open = voted || (!!answer && isMe(message.sender));
  const shares = options.map((option) => (open && voters ? Math.round((100 * votesOf(option).length) / voters) : 0));

  const before = shown.get(message.id);
  const moves = before !== undefined && before !== shares.join();
  const from = before?.split(',').map(Number) ?? [];
  shown.set(message.id, shares.join());

  const row = (option: PollOption, at: number) => {
    const right = open && answer?.correct === at;
    const wrong = open && !!answer && !right && isMine(option);
    const look = [isMine(option) && 'on', right && 'right', wrong && 'wrong', quiz && voted && 'closed'].filter(Boolean).join(' ');
    const state = html`aria-pressed="${isMine(option)}" ${quiz && voted && html`aria-disabled="true"`}`;
    const words = html`<span class="grow">${right ? '✅ ' : wrong ? '❌ ' : ''}${option.text}</span>${open && html`<b>${shares[at]}%</b>`}`;
    const bar = `--p:${shares[at] / 100};--from:${(from[at] ?? 0) / 100}`;
    return html`<button class="opt ${look}" data-act="vote" data-i="${at}" style="${bar}" ${state}>${words}</button>`;
  };
  return html`<div class="poll${!open && ' ask'}${moves && ' moves'}"><h4>${question}</h4><small>${kindOf(media, voters)}</small>${options.map(row)}${
    open && answer?.explanation && html`<p class="poll-why">💡 ${answer.explanation}</p>`
  }</div>`;
}

/** Shows the answer to the user's own vote, unless a newer copy of the poll has come already. */
function take(view: ChatView, { id, media }: Poll): void {
  const voted = (message?: Message): boolean => !!(message as Poll | undefined)?.media?.options?.some(isMine);
  editMessage(view.id, id as number, (message) => (voted(message) ? message : { ...message, media }));
  const now = findMessage(view.id, id as number);
  if (now) updateRow(view, now);
}

/** Votes for an option. What it does to an earlier vote is for the service to say; a plain poll changes when everybody's does. */
export async function vote(view: ChatView, { id }: Poll, option: HTMLElement): Promise<void> {
  if (option.matches('.closed')) return;
  const chosen = Number(option.dataset.i);
  haptic(10);
  const voted = await busy(option, () => api.post<Poll>(`/api/messages/${id}/vote`, { option: chosen }));
  const answer = voted && answerOf(voted);
  if (!answer) return;
  take(view, voted);
  if (answer.correct === chosen) {
    haptic(30);
    return (await import('#media/effects')).playEffect('confetti');
  }
  haptic([30, 40, 30]);
  if (answer.explanation) toast(`💡 ${answer.explanation}`, 4500);
}
