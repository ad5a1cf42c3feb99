/*
 * Connects the taps on a server's page with what they do. The listeners sit on the page and its
 * list, not on single rows, so rows can be redrawn without adding new ones. An element's
 * `data-act` picks the action, and its `data-id` the channel or category. What goes through `run`
 * shows a thrown error or a rejected promise as a toast. Several menus and editors are imported
 * only when a tap needs them.
 */
import type { ServerChannel } from '#common/records/server';
import { openLink } from '#components/links';
import { toggleSound } from '#core/chats/muting';
import { isMe, state } from '#core/state';
import { onActs, showError } from '#kit/actions';
import { fill } from '#kit/html';
import { longPress } from '#kit/longpress';
import { stillWanted } from '#kit/pages';
import { skeletonList } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openChatInfo, openManage } from '#screens';
import { openChannel } from '../channels/enter';
import { isVoice } from '../channels/grouping';
import { openEvents, openMembers } from '../doors';
import { toggleCategory } from '../memory';
import { editNick } from '../people/nick';
import { voiceActs } from '../voice/bar';
import { accept, agree, showRules } from './gate';
import type { ServerView } from './view';

/** The actions of the buttons above the channels. The server's menu uses them, too. */
export const acts = {
  invite: async (server: ServerView) => (await import('../people/invite')).invite(server),
  events: (server: ServerView) => openEvents(server),
  rules: (server: ServerView) => showRules(server),
  members: (server: ServerView) => openMembers(server),
  settings: ({ chat }: ServerView) => openManage(chat.id),
  about: ({ chat }: ServerView) => openChatInfo(chat.id),
  async mute({ chat }: ServerView) {
    // Noted before the toggle, so that the toast doesn't depend on whether `toggleSound` has
    // changed `chat.muted` by then.
    const muted = !chat.muted;
    await toggleSound(chat);
    toast(muted ? 'Уведомления сервера выключены' : 'Уведомления включены');
  },
  site({ chat }: ServerView) {
    if (chat.website) openLink(chat.website);
  },
  async nick(server: ServerView) {
    const { chat, data } = server;
    // Only an explicit false forbids it: a missing `change_nick` allows it, and `can_nicks`
    // overrides the ban.
    if (chat.change_nick === false && !data?.can_nicks) return void toast('Менять ник на этом сервере нельзя');
    const { id, name } = state.me!;
    await editNick(server, id, chat.my_nick ?? '', name);
  },
};

/** Adds the listeners of the server's page. */
export function listen(server: ServerView): void {
  const { el, list, signal } = server;
  const channelOf = ({ dataset }: HTMLElement) => server.data?.channels.find(({ id }) => id === Number(dataset.id));
  /** Shows an error of any step as a toast. */
  const run = (work: () => unknown) => void Promise.resolve().then(work).catch(showError);
  // A tap on a channel that is gone from the data by then does nothing.
  const withChannel = (act: (channel: ServerChannel) => unknown) => (element: HTMLElement) => {
    const channel = channelOf(element);
    if (channel) run(() => act(channel));
  };
  const addChannel = (category?: string) =>
    run(async () => {
      const { createChannel } = await import('../channels/editor');
      // Taken before the editor opens, to learn after the wait whether the new channel should
      // still be opened.
      const wanted = stillWanted();
      const made = await createChannel(server, category);
      // A new voice channel isn't opened, since opening one joins its call.
      if (made && !isVoice(made) && wanted()) await openChannel(server, made);
    });

  // These come first, so an equal name further down, also one in `voiceActs`, would replace them.
  onActs(el, {
    ...Object.fromEntries(Object.entries(acts).map(([name, act]) => [name, () => run(() => act(server))])),
    menu() {
      haptic(6);
      run(async () => (await import('./menu')).serverMenu(server, addChannel));
    },
    // Called without the button, which would otherwise arrive as the category.
    addChannel: () => addChannel(),
    addTo: ({ dataset }) => addChannel(dataset.id),
    fold({ dataset }) {
      toggleCategory(server.chat.id, dataset.id ?? '');
      server.render();
    },
    open: withChannel((channel) => openChannel(server, channel)),
    edit: withChannel(async (channel) => (await import('../channels/editor')).editChannel(server, channel)),
    status: withChannel(async (channel) => (await import('../voice/menu')).editVoiceStatus(server, channel)),
    person(element) {
      // The element gives the user's id, and the enclosing `.srv-in` the channel's.
      const channel = channelOf(element.closest<HTMLElement>('.srv-in')!);
      const id = Number(element.dataset.value);
      // A tap on one's own row joins the call. Moderators get a menu, also for themselves.
      const menu = server.data?.can_mute || !isMe({ id });
      if (channel)
        run(async () => (menu ? (await import('../voice/menu')).voiceUserMenu(server, channel, id) : openChannel(server, channel)));
    },
    ...voiceActs,
    accept: (button) => void accept(server, button),
    again() {
      fill(list, skeletonList(5));
      void server.reload();
    },
  });
  // The rules to accept are drawn into this list, possibly later than now, so the list itself
  // listens.
  list.addEventListener('change', agree);
  el.addEventListener('click', ({ target }) => {
    if (server.side && (target as Element).closest('[data-back]')) server.entry.close();
  });

  const channelMenu = withChannel(async (channel) => (await import('../channels/menu')).channelMenu(server, channel));
  longPress(list, (_event, row) => channelMenu(row), { match: '.srv-row', signal });
  const categoryMenu = async ({ dataset }: HTMLElement) => {
    if (server.data?.can_channels) (await import('../channels/categories')).categoryMenu(server, dataset.id ?? '');
  };
  // `withChannel` brings `run` along, but this menu doesn't use it and has to be wrapped here.
  longPress(list, (_event, head) => run(() => categoryMenu(head)), { match: '.srv-cat', signal });
}
