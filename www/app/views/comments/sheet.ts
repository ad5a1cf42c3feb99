import { ago, dayLabel, hm } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { Comment } from '#common/records/comments';
import type { Chat, Message, Post } from '#common/types';
import { tapText } from '#components/textacts';
import { api, requestKey } from '#core/api';
import { ignore, latest, sleep } from '#core/async';
import { bus } from '#core/bus';
import { previewText } from '#core/messages/preview';
import { all, checkUser, number, record, text, time } from '#core/records';
import { isMe } from '#core/state';
import { inTurn } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { autoGrow } from '#kit/autogrow';
import { avatar } from '#kit/avatar';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { readyToType } from '#kit/overlays';
import { richText } from '#kit/richtext';
import { sheet } from '#kit/sheet';
import { fault } from '#kit/states';
import { haptic } from '#kit/touch';
import { openUser } from '#screens';
import { arrive, KEPT, keepUnsent, unsentIn } from './unsent';
import './comments.css';

const answer = all(record<Comment>({ id: number, user: checkUser, text, created_at: time }, ['id', 'user'], { text: '', created_at: 0 }));

const EMPTY = html`<div class="empty">${icon('comment', 32)}<p>Будьте первым, кто оставит комментарий</p></div>`;

/** So many characters of the post are quoted above the comments. */
const EXCERPT = 300;

/** The keys of comments that this page is sending. */
const going = new Set<string>();

interface Thread {
  /** The address for reading and writing comments. */
  path: string;
  pathOf(comment: number): string;
  /** Whether the user may delete comments of others. */
  moderates: boolean;
  when(time: number): string;
  /** The beginning of the post. */
  above?: string;
  /** Called with the number of comments, at first and after every change. */
  onCount?(count: number): void;
  /** Calls `changed` when somebody has written or deleted a comment. */
  follow(changed: () => void, signal: AbortSignal): void;
}

/** The comments below a channel's post. */
export const openMessageComments = ({ id, text, ...post }: Message, { role }: Chat): void =>
  openThread({
    path: `/api/messages/${id}/comments`,
    pathOf: (comment) => `/api/message-comments/${comment}`,
    moderates: role === 'owner' || role === 'admin',
    when: (time) => `${hm(time)} · ${dayLabel(time)}`,
    above: (text || previewText(post)).slice(0, EXCERPT),
    follow: (changed, signal) => bus.on('ws:comments', (frame) => frame.id === id && changed(), { signal }),
  });

/** The comments below a person's post. */
export const openPostComments = ({ id, author }: Post, onCount: (count: number) => void): void =>
  openThread({
    path: `/api/posts/${id}/comments`,
    pathOf: (comment) => `/api/comments/${comment}`,
    moderates: isMe(author),
    when: ago,
    onCount,
    follow: (changed, signal) => bus.on('ws:post:comments', (frame) => frame.id === id && changed(), { signal }),
  });

function openThread({ path, pathOf, moderates, when, above, onCount, follow }: Thread): void {
  const { el, body, signal } = sheet({
    title: 'Комментарии',
    full: true,
    body: html`${above && html`<div class="comment-post">${above}</div>`}<div class="comment-list"></div>`,
    foot: html`<div class="comment-write"><textarea rows="1" maxlength="${LENGTHS.comment}" placeholder="Комментарий…" aria-label="Комментарий"></textarea><button class="send ready" data-act="send" aria-label="Отправить">${icon('send')}</button></div>`,
  });
  const list = $('.comment-list', body)!;
  const field = $<HTMLTextAreaElement>('textarea', el)!;
  const refit = autoGrow(field);
  readyToType(field);
  /** Updates the field after a comment has come back, or was typed in another tab. */
  const write = () => {
    const { text } = unsentIn(path);
    if (field.value === text) return;
    field.value = text;
    refit();
  };
  write();
  field.addEventListener('input', () => keepUnsent(path, { text: field.value, key: undefined }));
  bus.on('comment:back', (to) => to === path && write(), { signal });
  addEventListener('storage', ({ key }) => key?.endsWith(KEPT + path) && write(), { signal });

  const row = ({ id: comment, user, text: words, created_at }: Comment, at = 0): Html => html`
    <div class="comment" data-id="${comment}" style="--i:${Math.min(at, 10)}">
      <button data-act="face" data-user="${user.id}"><span class="unseen">${user.name}</span>${avatar(user, 36)}</button>
      <div class="grow"><b>${user.name}</b><div class="m-text">${richText(words)}</div>
        <small>${when(created_at)}${(isMe(user) || moderates) && html` · <button data-act="delete">удалить</button>`}</small></div>
    </div>`;

  let shown: Comment[] = [];
  /** Unchanged rows stay as they are. */
  const show = (comments: Comment[]) => {
    shown = comments;
    const ids = new Set(comments.map(({ id }) => String(id)));
    for (const old of [...list.children] as HTMLElement[]) if (!ids.has(old.dataset.id ?? '')) old.remove();
    comments.forEach((comment, at) => {
      const there = list.children[at] as HTMLElement | undefined;
      if (there?.dataset.id !== String(comment.id)) list.insertBefore(h(row(comment, at)), there ?? null);
    });
    if (!comments.length) fill(list, EMPTY);
    onCount?.(comments.length);
  };

  /** Returns whether the comments could be loaded. */
  const load = async (): Promise<boolean> => {
    fill(list, html`<div class="empty"><span class="spin"></span></div>`);
    try {
      show(await api.get(path, { as: answer, signal }));
      return true;
    } catch (error) {
      if (!signal.aborted) fill(list, fault(error));
      return false;
    }
  };
  let loading = load();
  const again = () => {
    loading = load();
    return loading;
  };

  const begin = latest();
  const refresh = async () => {
    if (!(await loading)) return;
    const current = begin();
    const comments = await api.get(path, { as: answer, signal });
    if (current()) show(comments);
  };
  const changed = () => void refresh().catch(ignore);
  follow(changed, signal);
  bus.on('resync', changed, { signal });

  const deliver = async (key: string, words: string) => {
    going.add(key);
    try {
      // Comments are sent one after another, so that they keep their order on a slow line.
      const comment = await inTurn(path, () => api.post<Comment>(path, { text: words, key }));
      arrive(path, key);
      haptic(8);
      // The other comments may still be loading, and belong above this one.
      if (!(await loading) && !(await again())) return;
      if (!shown.some(({ id }) => id === comment.id)) show([...shown, comment]);
      body.scrollTop = body.scrollHeight;
    } catch (error) {
      // When the page ends, its requests fail, but nothing after this line runs: the comment stays stored, and the next page sends it.
      await sleep(0);
      showError(error);
      arrive(path, key, true);
    } finally {
      going.delete(key);
    }
  };
  const send = () => {
    const words = field.value.trim();
    if (!words) return;
    const { text, key: tried, away } = unsentIn(path);
    const key = (text.trim() === words && tried) || requestKey();
    keepUnsent(path, { text: '', key: undefined, away: { ...away, [key]: words } });
    field.value = '';
    refit();
    void deliver(key, words);
  };
  // Comments of a page that ended before their answers came. By the key, the service takes each only once.
  for (const [key, words] of Object.entries(unsentIn(path).away)) if (!going.has(key)) void deliver(key, words);

  onActs(el, {
    again: () => again(),
    send: () => send(),
    face: ({ dataset }) => openUser(Number(dataset.user)),
    delete: (button) =>
      void busy(button, async () => {
        const id = Number(button.closest<HTMLElement>('.comment')!.dataset.id);
        await api.del(pathOf(id));
        show(shown.filter((comment) => comment.id !== id));
      }),
  });
  list.addEventListener('click', ({ target }) => tapText(target as Element));
}
