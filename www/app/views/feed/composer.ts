import { LENGTHS } from '#common/limits';
import type { Me } from '#common/types';
import { type ApiError, isUnanswered, requestKey } from '#core/api';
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
import { type Attachment, drawAttachments, WAYS } from './attachments';
import { type Away, carry, letDecide, setOff, takeBack } from './away';
import type { NewPost } from './publish';
import './composer.css';

/** The storage key of the text. */
const KEY = 'draft_post';
/** The storage key of the request's `key`, for a post that may have been published already: its answer was lost. */
const TRIED = 'draft_post_tried';
/** The storage key of the name under which the attachments are stored. */
const FILES = 'draft_post_files';
/** Written after the attachments have changed: other tabs get no event for stored files. */
const ATTACHED = 'draft_post_attached';

const tried = (): string | undefined => ls.text(TRIED) || undefined;
const files = (): string => ls.text(FILES) || 'post';

/** The unfinished post. It is there when the sheet opens the next time. */
let begun: NewPost = { text: ls.text(KEY), media: [], key: tried() };

/** Updates the open sheet after a change from outside. */
let redraw = (): void => {};

async function attached(): Promise<Attachment[]> {
  const media = await heldBegun<Attachment>(files());
  for (const one of media) if ('preview' in one && one.preview) one.preview = URL.createObjectURL(one.file);
  return media;
}

const atFirst = begun;
/** Attachments from before a reload take a moment to load. */
const attachedBefore = attached().then((media) => void atFirst.media.unshift(...media));

const keeping = latest();
const taking = latest();

function keepWords(): void {
  ls.set(TRIED, begun.key ?? '');
  ls.set(KEY, begun.text);
}

async function keepAttached(): Promise<void> {
  const current = keeping();
  taking();
  await attachedBefore;
  const { media } = begun;
  const name = files();
  const size = media.reduce((sum, one) => sum + ('file' in one ? one.file.size : 0), 0);
  wouldLose(name, !!size);
  const kept = await holdBegun(name, media, size);
  if (!current()) return;
  wouldLose(name, !kept);
  ls.set(ATTACHED, Date.now());
}

/** Hands the post with its text, files and key over to `away.ts`, and begins an empty one. */
function sendOff(post: NewPost): Away {
  post.key ??= requestKey();
  const away = { text: post.text, key: post.key, files: files() };
  setOff(away);
  begun = { text: '', media: [] };
  ls.set(FILES, `post ${post.key}`);
  keepWords();
  ls.set(ATTACHED, Date.now());
  return away;
}

/**
 * Puts a post that couldn't be published back into the composer. If that holds another post by now, the old one waits
 * for the next connection, or the user decides.
 */
function comeBack(post: NewPost, away: Away, isOpen: boolean, error: unknown): void {
  if (begun.text || begun.media.length) {
    if (isUnanswered(error)) toast('Нет сети — опубликуем, когда появится связь');
    else void letDecide(away, error as ApiError);
    return;
  }
  takeBack(away);
  if (isOpen) begun = post;
  else Object.assign(begun, post);
  ls.set(FILES, away.files);
  keepWords();
  ls.set(ATTACHED, Date.now());
  redraw();
  throw error;
}

// Another tab has changed or published the post: this tab must not publish the old one again.
addEventListener('storage', async ({ key }) => {
  if (key?.endsWith(ATTACHED)) {
    const current = taking();
    const media = await attached();
    if (!current()) return;
    begun.media.splice(0, Infinity, ...media);
  } else if (key?.endsWith(KEY) || key?.endsWith(TRIED)) {
    begun.text = ls.text(KEY);
    begun.key = tried();
  } else return;
  redraw();
});

const way = (act: string, sign: IconName, label: string): Html =>
  html`<button class="icon-btn" data-act="${act}" title="${label}" aria-label="${label}">${icon(sign)}</button>`;

/** Opens the sheet for a new post. `onDone` runs after it is published. */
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
    // The user may have closed the file picker without choosing anything.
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
  // Also on phones: whoever opens this sheet wants to write.
  field.focus({ preventScroll: true });
  field.addEventListener('input', () => {
    if (post.text === field.value) return;
    post.text = field.value;
    post.key = undefined;
    keepWords();
  });

  const line = $('.progress', el)!;
  const send = async () => {
    await attachedBefore;
    // During the upload, the user may close this sheet and start another post.
    const away = sendOff(post);
    body.inert = true;
    line.hidden = !post.media.length;
    try {
      await carry(
        away,
        async () => post.media,
        (part) => line.style.setProperty('--p', String(part)),
      );
    } catch (error) {
      return comeBack(post, away, !signal.aborted, error);
    } finally {
      body.inert = false;
      line.hidden = true;
    }
    for (const one of post.media) if ('preview' in one && one.preview) URL.revokeObjectURL(one.preview);
    close();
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
