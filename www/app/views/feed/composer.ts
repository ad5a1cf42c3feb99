import { latest } from '#core/async';
import { LENGTHS } from '#core/limits';
import { ls } from '#core/ls';
import { heldBegun, holdBegun } from '#core/messages/heldfiles';
import { state } from '#core/state';
import type { Me } from '#core/types';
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

const empty = (): NewPost => ({ text: '', media: [] });

/** What was begun and not published is there again when the sheet opens the next time. */
let begun: NewPost = { ...empty(), text: ls.text(KEY) };

const atFirst = begun;
/** What was attached before the page was loaded anew comes a moment later. */
const attachedBefore = heldBegun<Attachment>('post').then((media) => {
  // Whoever has published meanwhile did so without it.
  if (begun !== atFirst) return;
  for (const one of media) if ('preview' in one && one.preview) one.preview = URL.createObjectURL(one.file);
  atFirst.media.unshift(...media);
});

const keeping = latest();

async function keepAttached({ media }: NewPost): Promise<void> {
  const current = keeping();
  const size = media.reduce((sum, one) => sum + ('file' in one ? one.file.size : 0), 0);
  wouldLose(KEY, !!size);
  const kept = await holdBegun('post', media, size);
  if (current()) wouldLose(KEY, !kept);
}

const way = (act: string, sign: IconName, label: string): Html =>
  html`<button class="icon-btn" data-act="${act}" title="${label}" aria-label="${label}">${icon(sign)}</button>`;

/** Writes a post. `onDone` is called once it is published. */
export function openComposer(onDone?: () => void): void {
  const post = begun;
  const me = state.me as Me;
  const { el, body, close } = sheet({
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
  const draw = () => fill($('.write-media', body)!, post.media.length ? drawAttachments(post.media) : none);
  const changed = () => {
    draw();
    void keepAttached(post);
  };
  void attachedBefore.then(draw);
  // On phones too: whoever opens this wants to write.
  field.focus({ preventScroll: true });
  field.addEventListener('input', () => {
    post.text = field.value;
    ls.set(KEY, post.text);
  });

  const line = $('.progress', el)!;
  const send = async () => {
    // Another sheet may open while this post is on its way.
    begun = empty();
    body.inert = true;
    line.hidden = !post.media.length;
    try {
      await publish({ ...post, text: post.text.trim() }, (part) => line.style.setProperty('--p', String(part)));
    } catch (error) {
      if (!begun.text && !begun.media.length) begun = post;
      throw error;
    } finally {
      body.inert = false;
      line.hidden = true;
    }
    for (const one of post.media) if ('preview' in one && one.preview) URL.revokeObjectURL(one.preview);
    ls.set(KEY, begun.text);
    void keepAttached(begun);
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
