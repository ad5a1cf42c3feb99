/*
 * Draws polls and quizzes and sends votes. `pollHtml` puts the user's pending vote over the known
 * ones and derives voters, percentages and marks from the result, so a click shows before the
 * service answers. `vote` works out the new choice, posts the difference and stores the answer in
 * the loaded message. Two maps outlive a drawing, both by message id: the solutions of quizzes,
 * and the percentages from which the bars move.
 */
import { plural } from '#common/format';
import type { Message, PollMedia, PollOption } from '#common/types';
import { api } from '#core/api';
import { choose, tapped } from '#core/chosen';
import { findMessage, takeAnswer } from '#core/messages/loaded';
import { isMe, state } from '#core/state';
import { wished } from '#core/wishes';
import { type Html, html } from '#kit/html';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { redraw } from '../list/draw';
import type { ChatView } from '../view';
import './polls.css';

type Poll = Message<'poll'>;

/** The solutions of answered quizzes, by message. The service sends them only once, with the answer to the vote. */
const answers = new Map<number | null, Pick<PollMedia, 'correct' | 'explanation'>>();

function answerOf({ id, media }: Poll): Pick<PollMedia, 'correct' | 'explanation'> | undefined {
  if (!media?.quiz) return undefined;
  // Tests the type because 0 is a valid index. A copy without the solution leaves the stored one
  // in place.
  if (typeof media.correct === 'number') answers.set(id, { correct: media.correct, explanation: media.explanation });
  return answers.get(id);
}

const votesOf = ({ votes = [] }: PollOption): number[] => votes;
const isMine = (option: PollOption): boolean => votesOf(option).some((id) => isMe({ id }));

const voteOf = (id: number | null): string => `vote ${id}`;

/** The indexes of the options that the user has chosen, as far as the service knows. */
const ownVotes = ({ media }: Poll): number[] => (media?.options ?? []).flatMap((option, at) => (isMine(option) ? [at] : []));

/** The options with the user's newest vote, also one that the service hasn't confirmed. */
function withVote({ id, media }: Poll): PollOption[] {
  const options = media?.options ?? [];
  const chosen = wished<number[] | null>(voteOf(id), null);
  const others = (option: PollOption) => votesOf(option).filter((user) => !isMe({ id: user }));
  // Null means that no vote is pending. An empty array is a vote taken back; it passes this check
  // and removes the user from the options.
  if (!chosen) return options;
  // The user is taken out everywhere and put back where chosen. If user 1 moves to the second
  // option, votes of [1, 2] and [] become [2] and [1].
  return options.map((option, at) => ({ ...option, votes: [...others(option), ...(chosen.includes(at) ? [state.me?.id ?? 0] : [])] }));
}

/** The percentages that a poll showed last: its bars grow from there, and only when they change. */
const shown = new Map<number | null, string>();

function kindOf({ quiz, anonymous }: PollMedia, voters: number): string {
  if (!quiz) return `${anonymous ? 'Анонимный опрос' : 'Опрос'} · ${plural(voters, 'голос', 'голоса', 'голосов')}`;
  return `🧠 ${anonymous ? 'Анонимная викторина' : 'Викторина'} · ${plural(voters, 'ответ', 'ответа', 'ответов')}`;
}

export function pollHtml(message: Poll): Html {
  const media = message.media ?? {};
  const { question, quiz } = media;
  const options = withVote(message);
  // Counts people, not votes. If one of two voters picks both options and the other just the
  // first, the shares are 100% and 50%, so they can add up to more than 100.
  const voters = new Set(options.flatMap(votesOf)).size;
  const voted = options.some(isMine);
  const answer = answerOf(message);
  // Results stay hidden until the user has voted. The sender of a quiz sees them without a vote
  // once the solution is known.
  const open = voted || (!!answer && isMe(message.sender));
  const shares = options.map((option) => (open && voters ? Math.round((100 * votesOf(option).length) / voters) : 0));

  // Has to be read before `shown` is set below. A first drawing finds nothing and doesn't move; a
  // change from "0,0" to "100,0" does, with the first bar growing from 0.
  const before = shown.get(message.id);
  const moves = before !== undefined && before !== shares.join();
  const from = before?.split(',').map(Number) ?? [];
  shown.set(message.id, shares.join());

  const row = (option: PollOption, at: number) => {
    const right = open && answer?.correct === at;
    // Marks just the user's own wrong choice, and not before the solution is known.
    const wrong = open && !!answer && !right && isMine(option);
    const look = [isMine(option) && 'on', right && 'right', wrong && 'wrong', quiz && voted && 'closed'].filter(Boolean).join(' ');
    const state = html`aria-pressed="${isMine(option)}" ${quiz && voted && html`aria-disabled="true"`}`;
    const words = html`<span class="grow">${right ? '✅ ' : wrong ? '❌ ' : ''}${option.text}</span>${open && html`<b>${shares[at]}%</b>`}`;
    const bar = `--p:${shares[at] / 100};--from:${(from[at] ?? 0) / 100}`;
    return html`<button class="opt ${look}" data-act="vote" data-i="${at}" style="${bar}" ${state}>${words}</button>`;
  };
  return html`<div class="poll${!open && ' ask'}${moves && ' moves'}"><h4 aria-level="2">${question}</h4><small>${kindOf(media, voters)}</small>${options.map(row)}${
    open && answer?.explanation && html`<p class="poll-why">💡 ${answer.explanation}</p>`
  }</div>`;
}

/**
 * Votes for an option. In a plain poll the new vote replaces the old one, in one with several answers it is added or
 * removed, and a quiz is answered once.
 */
export async function vote(view: ChatView, message: Poll, option: HTMLElement): Promise<void> {
  // `pollHtml` sets this class on a quiz once the user's vote shows, even if it is still pending.
  if (option.matches('.closed')) return;
  const id = message.id as number;
  const chosen = Number(option.dataset.i);
  haptic(10);
  // Prefers the loaded message, since the one passed in may be older than the last answer.
  const from = ownVotes((findMessage(view.id, id) as Poll | undefined) ?? message);
  // With several answers, the click builds on the pending choice if there is one, so quick clicks
  // on two options keep both.
  const to = message.media?.multiple ? tapped(wished(voteOf(id), from), chosen) : [chosen];
  const send = async (on: number[], off: number[]) => {
    const voted = await api.post<Poll>(`/api/messages/${id}/vote`, { on, off });
    takeAnswer(view.id, id, voted, 'media');
    // Also stores the solution under the answer's id, where later drawings find it.
    const answer = answerOf(voted);
    if (answer) void showSolution(answer, chosen);
  };
  await choose(voteOf(id), { from, to, send, show: () => redraw(view, id) });
}

async function showSolution({ correct, explanation }: Pick<PollMedia, 'correct' | 'explanation'>, chosen: number): Promise<void> {
  if (correct === chosen) {
    haptic(30);
    // The effects are loaded on the first right answer. The explanation gets no toast here, but
    // the poll itself shows it.
    return (await import('#media/effects')).playEffect('confetti');
  }
  haptic([30, 40, 30]);
  if (explanation) toast(`💡 ${explanation}`, 4500);
}
