/*
 * Offers the games in a sheet and posts the chosen one to the chat. One click listener on the
 * sheet's body serves all buttons and reads the choice from data-key. The form of that key decides
 * both the path and the body of the request.
 */
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { openTopics } from '#core/chats/opentopics';
import { inLine } from '#core/messages/outbox';
import { resender } from '#core/net/resend';
import { showError } from '#kit/actions';
import { html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import './games.css';

/** The games to choose from. A key with a colon is a throw of that emoji. */
const GAMES = [
  { key: 'ttt', emoji: '❌⭕', title: 'Крестики-нолики', about: 'Дуэль на поле 3×3', two: true },
  { key: 'rps', emoji: '✊✌️✋', title: 'Камень, ножницы, бумага', about: 'Выбор соперника скрыт до конца', two: true },
  { key: 'dice:🎲', emoji: '🎲', title: 'Кости', about: 'От 1 до 6' },
  { key: 'dice:🎰', emoji: '🎰', title: 'Слот-машина', about: 'Три семёрки — джекпот' },
  { key: 'dice:🎯', emoji: '🎯', title: 'Дартс', about: 'Попади в яблочко' },
  { key: 'dice:🏀', emoji: '🏀', title: 'Баскетбол', about: 'Забросишь?' },
  { key: 'dice:⚽', emoji: '⚽', title: 'Футбол', about: 'Удар по воротам' },
  { key: 'dice:🎳', emoji: '🎳', title: 'Боулинг', about: 'Выбей страйк' },
];

const resend = resender();

/** Lets the user choose a game and sends it to the chat. */
export function pickGame({ id, type }: Chat): void {
  // Games for two are left out in a channel, where only the six throws remain.
  const offered = GAMES.filter(({ two }) => !two || type !== 'channel');
  const { body, close } = sheet({
    title: 'Игры',
    body: html`<div class="games">${offered.map(
      ({ key, emoji, title, about, two }) =>
        html`<button class="${two && 'two'}" data-key="${key}"><span>${emoji}</span>${title}<small>${about}</small>${two && html`<span class="tag">вдвоём</span>`}</button>`,
    )}</div>`,
  });
  body.addEventListener('click', ({ target }) => {
    // The click may land on a span inside the button, hence closest. A click between the buttons
    // finds no key and leaves the sheet open.
    const key = (target as Element).closest<HTMLElement>('[data-key]')?.dataset.key;
    if (!key) return;
    close();
    haptic(12);
    // 'dice:🎲' splits into a game and an emoji and goes to /dice with the emoji; 'ttt' has no
    // second part and goes to /game with the name.
    const [game, emoji] = key.split(':');
    const asked = { ...(emoji ? { emoji } : { game }), topic_id: openTopics.get(id) };
    const path = `/api/chats/${id}/${emoji ? 'dice' : 'game'}`;
    // This inner key comes from resend and is not the key of the chosen game.
    resend([path, asked], (key) => inLine(id, () => api.post(path, { ...asked, key }))).catch(showError);
  });
}
