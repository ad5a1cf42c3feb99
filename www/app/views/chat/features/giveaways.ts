/*
 * Draws giveaways and their results as bubbles, lets users join and gives admins two menu lines to
 * start one. Whether the user takes part isn't read from the message but from `takingIn`, so a
 * bubble may first be drawn without that knowledge and again when it is there. Joining ends in the
 * same redraw.
 */
import type { Message } from '#common/types';
import { findMessage } from '#core/messages/loaded';
import { busy } from '#kit/actions';
import { html } from '#kit/html';
import { createGiveaway, giveaways, openUser } from '#screens';
import { type Body, ending } from '../bubbles/frame';
import type { Feature, MenuChoice } from '../feature';
import { updateRow } from '../list/draw';
import { later } from '../list/later';
import type { ChatView } from '../view';

const WIDTH = 324;

/**
 * Shared by the attach menu and the chat menu, so both offer a giveaway under the same condition.
 */
const create: Pick<MenuChoice<[ChatView]>, 'icon' | 'run' | 'when'> = {
  icon: 'gift',
  when: ({ chat, isAdmin }) => isAdmin && (chat.type === 'group' || chat.type === 'channel'),
  run: ({ chat }) => createGiveaway(chat),
};

/** Redraws a giveaway, unless its message was deleted. */
function redraw(view: ChatView, { id }: Message): void {
  // Looked up anew, since the message passed in may have been replaced while a request was
  // running.
  const message = findMessage(view.id, id as number);
  if (message) updateRow(view, message);
}

async function join(view: ChatView, message: Message<'giveaway'>, button: HTMLElement): Promise<void> {
  const { joinGiveaway } = await giveaways();
  await busy(button, () => joinGiveaway(message.media?.giveaway_id ?? 0));
  redraw(view, message);
}

export const giveaway: Body<'giveaway'> = later(async () => {
  const { giveawayHtml, giveawayState, takingIn } = await giveaways();
  return (frame) => {
    const { view, message, sender, head } = frame;
    const about = message.media ?? {};
    const { giveaway_id: id = 0, status } = about;
    const taking = takingIn(id);
    // Asks only for a giveaway that has an id and isn't done. The redraw runs this body again, so
    // `takingIn` must have an answer once `giveawayState` has resolved, or every drawing would ask
    // anew. A failed request causes no redraw, and the bubble stays at 'none'.
    if (!taking && id && status !== 'done')
      giveawayState(id).then(
        () => redraw(view, message),
        () => {},
      );
    return { look: 'plain', width: WIDTH, content: html`${sender}${head}${giveawayHtml(about, taking ?? 'none')}${ending(frame)}` };
  };
});

export const giveaway_result: Body<'giveaway_result'> = later(async () => {
  const { giveawayResultHtml } = await giveaways();
  return (frame) => ({
    look: 'plain',
    width: WIDTH,
    content: html`${frame.sender}${frame.head}${giveawayResultHtml(frame.message.media ?? {})}${ending(frame)}`,
  });
});

export const feature: Feature = {
  messageActs: {
    join,
    // Data attributes are strings, so `data-user="12"` becomes the number 12.
    winner: (_, __, { dataset }) => openUser(Number(dataset.user)),
  },
  attachMenu: [{ key: 'giveaway', label: 'Розыгрыш', ...create }],
  chatMenu: [{ key: 'giveaway', label: 'Провести розыгрыш', sub: () => 'Рубли, Premium или подарки', ...create }],
};
