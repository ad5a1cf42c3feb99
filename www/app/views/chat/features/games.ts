/*
 * Draws dice and games in the conversation and passes what the user does in them to the service.
 * The code for drawing comes from `games()` on demand, which is why both bodies are wrapped in
 * `later`. A game that runs from a link can get it in two ways: in the answer to the play request,
 * or afterwards in a `ws:bot_answer` event.
 */
import type { BotGame, Message } from '#common/types';
import { api, requestKey } from '#core/api';
import { bus } from '#core/bus';
import { busy } from '#kit/actions';
import { html } from '#kit/html';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { games, pickGame } from '#screens';
import { type Body, ending, headBubble } from '../bubbles/frame';
import { metaHtml } from '../bubbles/meta';
import type { Feature, MessageAct } from '../feature';
import { later } from '../list/later';

/** Dice thrown less than so many ms ago are shown falling, once. */
const FRESH = 6000;
/**
 * The ids of dice already shown falling. Without it, each redraw within the time limit would start
 * the fall again.
 */
const fallen = new Set<number | null>();

/**
 * Asking changes the next answer, so call it once per drawing. For a die thrown 2000 ms ago the
 * first call returns true and notes the id, and the second returns false. From 6000 ms on, it is
 * false at once and nothing is noted.
 */
function isFresh({ id, created_at }: Message): boolean {
  const fresh = !fallen.has(id) && Date.now() - created_at < FRESH;
  if (fresh) fallen.add(id);
  return fresh;
}

/** Sends a move to the service. The board changes only when the message comes back changed. */
const move =
  (path: string, body: (pressed: HTMLElement) => object = () => ({})): MessageAct =>
  (_, { id }, pressed) => {
    haptic(8);
    return busy(pressed, () => api.post(`/api/messages/${id}/game${path}`, { ...body(pressed), key: requestKey() }));
  };

async function play({ id, media }: Message<'game'>): Promise<void> {
  const { url, title } = await api.post<{ url?: string; title?: string }>(`/api/messages/${id}/game/play`);
  if (url) (await games()).openGame(url, title || (media as Partial<BotGame>)?.title);
  else toast('Запускаем игру…');
}

export const dice: Body<'dice'> = later(async () => {
  const { diceHtml } = await games();
  return (frame) => {
    const { view, message, own } = frame;
    const above = (message.reply_to || message.forward_from) && headBubble(frame);
    return {
      look: 'clean',
      content: html`${above}${diceHtml(message.media ?? {}, isFresh(message))}${metaHtml(view, message, own, 'below')}`,
    };
  };
});

export const game: Body<'game'> = later(async () => {
  const { gameHtml } = await games();
  return (frame) => ({ look: 'plain', content: html`${frame.sender}${frame.head}${gameHtml(frame.message)}${ending(frame)}` });
});

/**
 * The first three acts differ only in path and body: a cell with `data-i="4"` posts `{ cell: 4 }`,
 * a hand posts its `pick` as the string it is, and the next round posts no more than the request
 * key.
 */
export const feature: Feature = {
  messageActs: {
    cell: move('', ({ dataset }) => ({ cell: Number(dataset.i) })),
    hand: move('', ({ dataset }) => ({ pick: dataset.pick })),
    round: move('/next'),
    // Goes to the chat and not to the message as moves do: it asks for another game of the same
    // kind and names the old one in `rematch_of`.
    rematch: (_, { id, chat_id, media }: Message<'game'>, pressed) =>
      busy(pressed, () => api.post(`/api/chats/${chat_id}/game`, { game: media?.game, rematch_of: id })),
    play: (_, message: Message<'game'>, pressed) => busy(pressed, () => play(message)),
    scores: (_, message: Message<'game'>, pressed) => busy(pressed, async () => (await games()).showScores(message)),
  },
  attachMenu: [{ key: 'game', icon: 'sparkles', label: 'Игры', run: ({ chat }) => pickGame(chat) }],
};

// The answer of a game's bot may arrive after the user has gone to another conversation.
bus.on('ws:bot_answer', ({ game, url }) => {
  // The exact counterpart of the check in `features/bots.ts`: an event with both fields is handled
  // here, any other one there.
  if (game && url) void games().then(({ openGame }) => openGame(url));
});
