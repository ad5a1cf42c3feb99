/*
 * Turns a post into HTML, with one drawing for posts of people and another for posts of channels.
 * The buttons do nothing by themselves: they carry a `data-act` name from `POST_ACTS`, by which
 * the list finds the handler. Some of what a card shows isn't in its record but in shared state:
 * likes still under way, `folds` for long texts, and `state.me` for the user's own posts. A change
 * there shows once the card is drawn again.
 */
import { ago, fnum } from '#common/format';
import type { ChannelPost, Post, PostSource } from '#common/types';
import { isMe, state } from '#core/state';
import { wished } from '#core/wishes';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { nameHtml, vb } from '#kit/names';
import { richText } from '#kit/richtext';
import { type Named, namedFor } from '#kit/rows';
import { attachments, pictures } from './media';

export type AnyPost = Post | ChannelPost;

export const isChannelPost = (post: AnyPost): post is ChannelPost => 'chat' in post;

/** Posts of people and of channels have ids of their own. */
export const keyOf = (post: AnyPost): string => `${isChannelPost(post) ? 'channel' : 'post'} ${post.id}`;

/**
 * The name under which a like is wished for. `isLiked` asks with it, so whoever records the tap
 * must use the same string: "like 5" for post 5.
 */
export const heartOf = ({ id }: Post): string => `like ${id}`;
/** Whether the user likes a post. A tap counts before the service has confirmed it. */
export const isLiked = (post: Post): boolean => wished(heartOf(post), !!post.liked);

/** The acts of a post. */
export const POST_ACTS = [
  ...(['author', 'more', 'source', 'whole', 'picture', 'track', 'file'] as const),
  ...(['like', 'comments', 'share', 'channel', 'join'] as const),
];
/**
 * Both parts of the array are `as const`, which keeps this a union of names. Without that it would
 * widen to `string`, and a misspelt act would compile.
 */
export type PostAct = (typeof POST_ACTS)[number];

/** Whether a long text is folded. False once the reader has unfolded it. */
export const folds = new Map<string, boolean>();

/**
 * An empty text draws nothing. A missing entry in `folds` and `false` both draw the text whole;
 * they differ for the list, which measures the former again but leaves the latter alone.
 */
const words = (post: AnyPost): Html | '' => {
  const folded = folds.get(keyOf(post));
  return (
    post.text &&
    html`<div class="post-text m-text${folded && ' folded'}">${richText(post.text)}</div>${
      folded && html`<button class="post-whole" data-act="whole">Показать полностью…</button>`
    }`
  );
};

/**
 * An absent number counts as 0, and a zero appears neither in the label nor on the button:
 * "Комментарии: 2", but plain "Комментарии".
 */
const count = (named: Named, act: string, sign: IconName, label: string, n = 0): Html =>
  html`<button class="icon-btn" data-act="${act}" ${named(n > 0 ? `${label}: ${n}` : label)}>${icon(sign, 22)}${n > 0 && fnum(n)}</button>`;

const share = (named: Named): Html =>
  html`<button class="icon-btn" data-act="share" ${named('Поделиться')} title="Поделиться">${icon('share', 22)}</button>`;

/**
 * Unlike in `count`, a zero isn't left out here.
 */
const views = (n = 0): Html => html`<span title="Просмотры">${icon('eye', 16)}${fnum(n)}</span>`;

const source = ({ title, type, ...face }: PostSource): Html => html`
  <button class="post-from" data-act="source">
    ${avatar({ title, avatar: face.avatar, color: face.color }, 30)}
    <span class="grow"><b class="name">${title}</b><small>${icon('share', 14)}репост из ${type === 'channel' ? 'канала' : 'чата'}</small></span>
    ${icon('chevron', 20)}
  </button>`;

const ofPerson = (post: Post): Html => {
  const { created_at, repost } = post;
  const liked = isLiked(post);
  // `post.likes` includes the user's own like if `post.liked` is set, so that one is taken out and
  // the like as shown is put in. With 3 likes and a fresh tap: 3 + 1 − 0 = 4. Once the record
  // itself says liked, with 4 likes: 4 + 1 − 1 = 4, so the number doesn't jump.
  const likes = post.likes + Number(liked) - Number(!!post.liked);
  // The user's own posts show their present name and picture.
  const author = isMe(post.author) ? state.me! : post.author;
  const named = namedFor(author.name);
  const acts = html`
    <button class="icon-btn red ${liked && 'on'}" data-act="like" aria-pressed="${liked}" ${named(likes > 0 ? `Нравится: ${likes}` : 'Нравится')}>${icon(liked ? 'heartFill' : 'heart')}${likes > 0 && fnum(likes)}</button>
    ${count(named, 'comments', 'comment', 'Комментарии', post.comments)}${share(named)}${views(post.views)}`;
  // `data-key` must be the value of `keyOf`: the list looks up the row, its entry in `folds` and
  // its item by it.
  return html`
    <article class="post" data-key="${keyOf(post)}">
      <header class="post-head">
        <button class="grow" data-act="author">${avatar(author, 46)}<span class="grow"><span class="line">${nameHtml(author, 'name')}${vb(author)}</span><small>${ago(created_at)}</small></span></button>
        <button class="icon-btn" data-act="more" ${named('Ещё')} title="Ещё">${icon('more')}</button>
      </header>
      ${repost && source(repost)}${words(post)}${pictures(post.media)}${attachments(post.media)}
      <footer class="post-acts">${acts}</footer>
    </article>`;
};

const ofChannel = (post: ChannelPost): Html => {
  // Both lists may be absent. As empty arrays they leave out the row of reactions, and `includes`
  // still works.
  const { chat, created_at, reactions = [], reacted = [] } = post;
  const named = namedFor(chat.title);
  // `data-seen` holds the bare id that the view counter reads. Posts of people have no such
  // attribute, so the counter would skip them.
  return html`
    <article class="post" data-key="${keyOf(post)}" data-seen="${post.id}">
      <header class="post-head">
        <button class="grow" data-act="channel">${avatar(chat, 46)}<span class="grow"><span class="line"><b class="name">${chat.title}</b>${vb(chat)}</span><small>${icon('megaphone', 15)}<span>канал · ${ago(created_at)}</span></small></span></button>
        ${
          chat.member
            ? html`<button class="icon-btn" data-act="channel" ${named('Открыть канал')} title="Открыть канал">${icon('chevron')}</button>`
            : html`<button class="btn small soft" data-act="join" ${named('Подписаться')}>${icon('plus', 18)}Подписаться</button>`
        }
      </header>
      ${words(post)}${pictures(post.media ?? [])}
      <footer class="post-acts">
        ${
          reactions.length > 0 &&
          html`<div class="reacts">${reactions
            .slice(0, 4)
            .map(
              ({ emoji, count, users }) =>
                html`<span class="react${reacted.includes(emoji) && ' on'}">${emoji} ${fnum(count ?? users.length)}</span>`,
            )}</div>`
        }
        ${count(named, 'channel', 'comment', 'Комментарии', post.comments)}${chat.username && share(named)}${views(post.views)}
      </footer>
    </article>`;
};

/** A post in a list. `postList` handles its taps. */
export const drawPost = (post: AnyPost): Html => (isChannelPost(post) ? ofChannel(post) : ofPerson(post));
