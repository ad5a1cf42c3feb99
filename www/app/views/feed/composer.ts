import { LENGTHS } from '#common/limits';
import type { Me } from '#common/types';
import { requestKey } from '#core/api';
import { latest } from '#core/async';
import { ls } from '#core/ls';
import { heldBegun, holdBegun } from '#core/messages/heldfiles';
import { state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, fill, type Html, html, none } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { wouldLose } from '#kit/loss';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { type Attachment, drawAttachments, WAYS } from './attachments';
import { type NewPost, publish } from './publish';
import './composer.css';

/** The words and what is attached outlive the page, too. */
const KEY = 'draft_post';
/** The request's key of a draft that may be published already: its answer didn't come, or the page ended before. */
const TRIED = 'draft_post_tried';
/** Changes after what is attached: the files themselves tell other tabs nothing. */
const ATTACHED = 'draft_post_attached';

const tried = (): string | undefined => ls.text(TRIED) || undefined;

/** What was begun and not published is there again when the sheet opens the next time. */
let begun: NewPost = { text: ls.text(KEY), media: [], key: tried() };

/** Posts on their way. */
const away = new Set<NewPost>();

function together(...posts: NewPost[]): NewPost {
  const full = posts.filter(({ text, media }) => text || media.length);
  const texts = full.map(({ text }) => text).filter(Boolean);
  return { text: texts.join('\n'), media: full.flatMap(({ media }) => media), key: full.length === 1 ? full[0].key : undefined };
}

/** What the device keeps: all that the service may not have yet. */
const unpublished = (): NewPost => together(...away, begun);

/** Shows in the sheet what has changed without it. */
let redraw = (): void => {};

async function attached(): Promise<Attachment[]> {
  const media = await heldBegun<Attachment>('post');
  for (const one of media) if ('preview' in one && one.preview) one.preview = URL.createObjectURL(one.file);
  return media;
}

const atFirst = begun;
/** What was attached before the page was loaded anew comes a moment later. */
const attachedBefore = attached().then((media) => void atFirst.media.unshift(...media));

const keeping = latest();
const taking = latest();

function keepWords(): void {
  const { text, key = '' } = unpublished();
  ls.set(TRIED, key);
  ls.set(KEY, text);
}

async function keepAttached(): Promise<void> {
  const current = keeping();
  taking();
  await attachedBefore;
  const { media } = unpublished();
  const size = media.reduce((sum, one) => sum + ('file' in one ? one.file.size : 0), 0);
  wouldLose(KEY, !!size);
  const kept = await holdBegun('post', media, size);
  if (!current()) return;
  wouldLose(KEY, !kept);
  ls.set(ATTACHED, Date.now());
}

/** Takes a post off the way. What another tab has made of the draft meanwhile stays. */
function arrive(post: NewPost, back?: () => void): void {
  const { text } = unpublished();
  away.delete(post);
  back?.();
  if (ls.text(KEY) !== text) return;
  keepWords();
  if (post.media.length) void keepAttached();
}

// What is written or published in another tab must not be left in this one, to be published again.
addEventListener('storage', async ({ key }) => {
  if (key?.endsWith(ATTACHED)) {
    const current = taking();
    const media = await attached();
    if (!current()) return;
    begun.media.splice(0, Infinity, ...media);
  } else if (key?.endsWith(KEY) || key?.endsWith(TRIED)) {
    if (ls.text(KEY) !== unpublished().text) begun.text = ls.text(KEY);
    begun.key = tried();
  } else return;
  redraw();
});

const way = (act: string, sign: IconName, label: string): Html =>
  html`<button class="icon-btn" data-act="${act}" title="${label}" aria-label="${label}">${icon(sign)}</button>`;

/** Writes a post. `onDone` is called once it is published. */
export function openComposer(onDone?: () => void): void {
  const post = begun;
  const me = state.me as Me;
  const { el, body, close, signal } = sheet({
    title: 'Новый пост',
    full: true,
    body: html`
      <div class="write">
        <div class="item">${avatar(me, 42)}<b class="name">${me.name}</b></div>
        <textarea maxlength="${LENGTHS.post}" placeholder="Что у вас нового?" aria-label="Текст поста">${post.text}</textarea>
        <div class="write-media"></div>
      </div>`,
    foot: html`
      <div class="write-foot">
        ${way('gallery', 'image', 'Фото и видео')}${way('camera', 'camera', 'Камера')}${way('music', 'music', 'Музыка')}${way('file', 'clip', 'Файл')}
        <button class="btn primary" data-act="publish">Опубликовать</button>
        <span class="progress" hidden></span>
      </div>`,
  });
  const field = $<HTMLTextAreaElement>('textarea', body)!;
  let drawn = 0;
  const draw = () => {
    drawn = post.media.length;
    fill($('.write-media', body)!, drawn ? drawAttachments(post.media) : none);
  };
  const changed = () => {
    // Whoever looks for a picture may take none.
    if (drawn === post.media.length) return;
    draw();
    post.key = undefined;
    keepWords();
    void keepAttached();
  };
  void attachedBefore.then(draw);
  redraw = () => {
    if (field.value !== post.text) field.value = post.text;
    draw();
  };
  // On phones too: whoever opens this wants to write.
  field.focus({ preventScroll: true });
  field.addEventListener('input', () => {
    if (post.text === field.value) return;
    post.text = field.value;
    post.key = undefined;
    keepWords();
  });

  const line = $('.progress', el)!;
  const send = async () => {
    // Another sheet may open while this post is on its way.
    away.add(post);
    begun = { text: '', media: [] };
    post.key ??= requestKey();
    keepWords();
    body.inert = true;
    try {
      await attachedBefore;
      line.hidden = !post.media.length;
      await publish({ ...post, text: post.text.trim() }, (part) => line.style.setProperty('--p', String(part)));
    } catch (error) {
      arrive(post, () => {
        // It comes back above what was begun since: in this sheet, or else where that is written.
        const { media, ...rest } = together(post, begun);
        if (!signal.aborted) begun = post;
        Object.assign(begun, rest).media.splice(0, Infinity, ...media);
      });
      redraw();
      throw error;
    } finally {
      body.inert = false;
      line.hidden = true;
    }
    arrive(post);
    for (const one of post.media) if ('preview' in one && one.preview) URL.revokeObjectURL(one.preview);
    close();
    toast('Пост опубликован ✨');
    haptic(20);
    onDone?.();
  };

  onActs(el, {
    ...Object.fromEntries(Object.entries(WAYS).map(([name, add]) => [name, () => void add(post.media, changed).then(changed)])),
    remove({ dataset }) {
      const [gone] = post.media.splice(Number(dataset.at), 1);
      if ('preview' in gone && gone.preview) URL.revokeObjectURL(gone.preview);
      changed();
    },
    publish(button) {
      if (!post.text.trim() && !post.media.length) return void toast('Напишите что-нибудь');
      void busy(button, send);
    },
  });
}
