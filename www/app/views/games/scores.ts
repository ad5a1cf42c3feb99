/*
 * Fetches the scores that belong to a game message and lists them in a sheet, or a hint when there
 * are none. The answer passes through the record checks below before row draws it. The sheet opens
 * only after the answer, so a failed request shows none and rejects the promise of showScores.
 */
import { fmt } from '#common/money';
import type { BotGame, Message, User } from '#common/types';
import { api } from '#core/api';
import { all, checkUser, number, record } from '#core/records';
import { isMe } from '#core/state';
import { avatar } from '#kit/avatar';
import { each, type Html, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import './games.css';

interface Score {
  /** 1 is the best. */
  position: number;
  user: User;
  score: number;
}

const score = record<Score>({ position: number, user: checkUser, score: number }, ['position', 'user', 'score']);
const answer = record<{ list: Score[] }>({ list: all(score) }, ['list']);

const MEDALS = ['🥇', '🥈', '🥉'];

/**
 * The place comes from position, not from the index in the list: two players with position 1 both
 * get 🥇, and position 4 has no medal and shows its number.
 */
const row = ({ position, user, score }: Score): Html => html`
  <div class="item${isMe(user) && ' me'}"><span class="place">${MEDALS[position - 1] ?? position}</span>${avatar(user, 36)}
    <span class="grow"><span class="name">${user.name}</span></span><span class="value">${fmt(score)}</span></div>`;

/** Lists the best players of a game in this chat. */
export async function showScores({ id, media }: Message<'game'>): Promise<void> {
  const { list } = await api.get(`/api/messages/${id}/game/scores`, { as: answer });
  const { title = 'Игра' } = (media ?? {}) as Partial<BotGame>;
  sheet({
    title: `Рекорды · ${title}`,
    body: list.length
      ? html`<div class="list game-scores">${each(list, row)}</div>`
      : html`<div class="empty"><p>Рекордов пока нет — сыграйте первым!</p></div>`,
  });
}
