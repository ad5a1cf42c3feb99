/*
 * Carries out what a tap on a part of a post asks for. `acts` maps the name of an act to a
 * function that gets the post, the tapped element and `redraw`; those wrapped in `ofPerson` do
 * nothing for posts of channels. Changes go back to the card through `redraw`, while a deletion is
 * announced on the bus. Between taps, `first` remembers a picture that waits to be opened, and
 * `folds` which texts are folded. `tendPosts` covers what isn't in the table: views and taps on
 * text.
 */
import { quoted } from '#common/format';
import type { ChannelPost, Message, Post, SendBody } from '#common/types';
import { follow } from '#components/follow';
import { shareToChats } from '#components/pickers';
import { tapText } from '#components/textacts';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { postText } from '#core/messages/outbox';
import { SITE } from '#core/net/servers';
import { isMe } from '#core/state';
import { wish } from '#core/wishes';
import { busy, showError } from '#kit/actions';
import { onAdded } from '#kit/added';
import { copyText } from '#kit/clipboard';
import { confirmDlg } from '#kit/dialog';
import { $ } from '#kit/html';
import { animate } from '#kit/motion';
import { saveFile } from '#kit/outside';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { player } from '#media/player/player';
import { isSecondTap } from '#media/player/track';
import { donate, openChat, openPostComments, openUser, openViewer, reportSheet } from '#screens';
import { burst } from './burst';
import { type AnyPost, folds, heartOf, isChannelPost, isLiked, keyOf, type PostAct } from './card';
import { isAudio, isFile, isPicture } from './media';
import { countView } from './seen';

/** Merges changes into the record of a post and redraws it. */
type Redraw = (news?: Partial<Post> | Partial<ChannelPost>) => void;
/** Runs for a tap on a post. After an answer, change the post only through `redraw`: its record may have been replaced. */
type Act = (post: AnyPost, element: HTMLElement, redraw: Redraw) => unknown;

/** An act for posts of people only. */
const ofPerson =
  (run: (post: Post, element: HTMLElement, redraw: Redraw) => unknown): Act =>
  (post, element, redraw) =>
    isChannelPost(post) ? undefined : run(post, element, redraw);

/**
 * Does nothing for a person's post, which has no chat to open.
 */
const openAtPost = (post: AnyPost) => isChannelPost(post) && openChat(post.chat.id, null, { jumpTo: post.id });

/** The heart changes at once. The service's answer counts in the end. */
const like = async (post: Post, element: HTMLElement, redraw: Redraw): Promise<void> => {
  haptic(12);
  // Fixed at the moment of the tap. The request carries this wanted state and not "the other one",
  // so it means the same whatever the card shows by then.
  const to = !isLiked(post);
  const send = async () => redraw(await api.post<Pick<Post, 'liked' | 'likes'>>(`/api/posts/${post.id}/like`, { on: to }));
  // `redraw` serves twice: here it shows the wish, and in `send` it merges the likes the service
  // has counted.
  const done = wish(heartOf(post), { from: post.liked, to, send, show: redraw });
  const heart = $('[data-act="like"] > .ic', element.closest('.post')!);
  // Only a new like is animated, not its removal.
  if (heart && to) animate(heart, { transform: ['scale(.6)', 'none'] }, { duration: 300, easing: 'cubic-bezier(.3, 1.4, .5, 1)' });
  try {
    await done;
  } catch (error) {
    showError(error);
  }
};

/** Two taps within this time (ms) like a post. So a single tap opens the picture only after it. */
const DOUBLE = 240;
/**
 * The tap that may still become a double one. There is one for all posts, so two pictures never
 * wait at the same time.
 */
let first: { tile: HTMLElement; stop(): void } | null = null;

function tapPicture(post: AnyPost, tile: HTMLElement, redraw: Redraw): void {
  // `data-i` counts pictures only, so the same filter must run here. In a post with a track and
  // two pictures, 1 means the second picture, not the first.
  const pictures = (post.media ?? []).filter(isPicture);
  // Pictures of a channel each carry the message they belong to; those of a person share the one
  // built below, which has no id.
  const all = isChannelPost(post) ? pictures.map((item) => ({ ...item, message: { id: post.id, chat_id: post.chat.id } })) : pictures;
  const message = isChannelPost(post)
    ? null
    : { id: null, chat_id: 0, type: 'album' as const, sender: post.author, created_at: post.created_at };
  const open = () => {
    // Cleared first, so that a later tap on the same picture starts a new wait.
    first = null;
    openViewer(all, Number(tile.dataset.i), message);
  };
  // With a mouse, the heart is easy to reach.
  if (isChannelPost(post) || !matchMedia('(pointer: coarse)').matches) return open();
  // A tap on another picture drops the one that waits and starts its own time.
  if (first?.tile !== tile) {
    first?.stop();
    first = { tile, stop: after(DOUBLE, open) };
    return;
  }
  // The second tap in time cancels the opening. Taps at 0 and 150 ms like the post; with taps at 0
  // and 300 ms, the picture opens at 240.
  first.stop();
  first = null;
  burst(tile.parentElement!);
  // A double tap never takes a like back: if there is one already, only the burst is shown.
  if (!isLiked(post)) void like(post, tile, redraw);
}

/** The message that passes on a post. */
function messageOf({ author, text, media }: Post): SendBody {
  // Just pictures are passed on; tracks and files are left out, so a post with nothing else goes
  // as text.
  const pictures = media.filter(isPicture);
  if (!pictures.length) return { type: 'text', text: `📝 ${author.name}:\n${text}` };
  // The limit includes the author's name and the colon, so a long text loses its end.
  const words = `${author.name}: ${text}`.slice(0, 4000);
  if (pictures.length > 1) return { type: 'album', text: words, media: { items: pictures } };
  // A single picture goes as a message of its own type, so `type` moves out of `media` to the top.
  const { type, ...picture } = pictures[0];
  return { type, text: words, media: picture };
}

async function remove({ id }: Post): Promise<void> {
  if (!(await confirmDlg('Удалить пост?', '', 'Удалить', true))) return;
  try {
    await api.del(`/api/posts/${id}`);
    // Sent only once the service has deleted the post, so after a failure it stays on the page.
    bus.emit('post:gone', id);
  } catch (error) {
    showError(error);
  }
}

async function more(post: Post): Promise<void> {
  const own = isMe(post.author);
  // Each value is a function that runs after the sheet has returned it; with no choice, nothing
  // runs. Conditions that don't hold leave a falsy entry in place of an item.
  const run = await actionSheet<() => unknown>([
    post.text && { label: 'Копировать текст', icon: 'copy', value: () => copyText(post.text) },
    own && { label: 'Удалить пост', icon: 'trash', danger: true, value: () => remove(post) },
    !own && { label: 'Профиль автора', icon: 'user', value: () => openUser(post.author.id) },
    !own && { label: 'Поддержать автора', sub: 'Отправить рубли', icon: 'heart', value: () => donate({ post }) },
    !own && { label: 'Пожаловаться', icon: 'flag', danger: true, value: () => reportSheet('post', post.id) },
  ]);
  await run?.();
}

export const acts: Record<PostAct, Act> = {
  author: ofPerson(({ author }) => openUser(author.id)),
  more: ofPerson(more),
  source: ofPerson(({ repost }) => repost && openChat(repost.chat_id, null, { jumpTo: repost.message_id })),
  whole(post, _, redraw) {
    // The choice is kept under the key of the post, outside its record, so `redraw` needs no news.
    folds.set(keyOf(post), false);
    redraw();
  },
  picture: tapPicture,
  track: ofPerson(({ media }, { dataset }) => {
    // The index counts tracks only, like the queue below, so both can use `at`.
    const tracks = media.filter(isAudio);
    const at = Number(dataset.i);
    if (isSecondTap(tracks[at])) return;
    // A tap on the current track pauses or resumes it instead of starting it over.
    if (player.current?.url === tracks[at].url) return player.toggle();
    // All tracks of the post are queued, and playing starts at the tapped one.
    const queue = tracks.map(({ url, title, name, artist = '', duration = 0, cover }) => {
      return { url, title: title || name || 'Аудио', performer: artist, duration, cover };
    });
    player.play(queue, at);
  }),
  file: ofPerson(({ media }, { dataset }) => {
    const { url, name } = media.filter(isFile)[Number(dataset.i)];
    return saveFile(mediaUrl(url), name);
  }),
  like: ofPerson(like),
  comments: ofPerson((post, _, redraw) => openPostComments(post, (comments) => redraw({ comments }))),
  share(post) {
    // A channel post is shared as a link to its channel, not to the post, and without choosing a
    // chat.
    if (isChannelPost(post)) return copyText(`${SITE}/@${post.chat.username}`, 'Ссылка на канал скопирована');
    const body = messageOf(post);
    // The outcome is returned so that `shareToChats` can tell the user whether it was sent or
    // queued.
    shareToChats((chat) => postText(chat.id, body, { media: body.media as Message['media'] }));
  },
  channel: openAtPost,
  join: (post, button, redraw) =>
    isChannelPost(post) &&
    busy(button, async () => {
      // Without a subscription, the card stays as it is and nothing is announced.
      if (!(await follow(post.chat.id))) return;
      haptic(15);
      toast(`Вы подписались на ${quoted(post.chat.title)}`);
      redraw({ chat: { ...post.chat, member: true } });
    }),
};

/** Counts views of channel posts, and handles taps on their text. */
export function tendPosts(box: HTMLElement, signal: AbortSignal): void {
  onAdded('[data-seen]', countView, { root: box, signal });
  box.addEventListener('click', ({ target }) => tapText(target as Element));
}
