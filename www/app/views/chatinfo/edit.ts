/*
 * Opens a sheet that edits a chat's texts and pictures and sends only what was changed, in one
 * request. Texts live in the form, which knows the fields that the user has touched; pictures are
 * uploaded as soon as they are picked, but only their addresses are collected in a local object
 * until the user saves. Saving waits for running uploads, then sends both together. Meanwhile the
 * sheet follows the chat's record, so changes made elsewhere appear in the fields that the user
 * hasn't touched.
 */
import { LARGEST_FILE, LENGTHS } from '#common/limits';
import type { Chat } from '#common/types';
import { facePick, pickedFace } from '#components/facepick';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upsertChat } from '#core/chats/chats';
import { upload } from '#core/net/upload';
import { inTurn } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { movingSize, pickFiles, shrinkPicture } from '#kit/files';
import { bindForm, field } from '#kit/form';
import { $, fill, type Html, html } from '#kit/html';
import { row } from '#kit/rows';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { changesIn, sending, takeOver, touched } from '#kit/touched';
import { formSheet } from '#kit/unsaved';
import './chatinfo.css';

/**
 * The keys serve three purposes at once: the field of the chat, the name of the row's action and
 * the key in the request body.
 */
const KINDS = {
  avatar_video: {
    title: 'Анимированная аватарка',
    none: 'Видео до 10 секунд · Premium или 3 уровень',
    icon: 'video',
    accept: 'video/*,image/gif',
  },
  banner: { title: 'Обложка', none: 'Картинка, GIF или видео над профилем', icon: 'image', accept: 'image/*,video/*' },
} as const;

type Kind = keyof typeof KINDS;

/** Edits title, description and pictures of a group or channel. Nothing is public before the user saves. */
export function editChat(chat: Chat, onSaved?: () => void): void {
  // A missing key means untouched, null means to be removed, and a string is the address of the
  // new file. The object goes into the request as it is.
  const changes: Partial<Pick<Chat, 'avatar' | Kind>> = {};
  /** The line below each picture: whether its new file is ready. */
  const said: Partial<Record<Kind, string>> = {};

  // The chat with the newly picked avatar, if there is one, for the preview. Without one, the
  // spread of false adds nothing.
  const face = () => ({ ...chat, ...('avatar' in changes && { avatar: changes.avatar }) });
  const mediaRows = (): Html =>
    html`${(Object.keys(KINDS) as Kind[]).map((kind) => {
      const { title, none, icon: sign } = KINDS[kind];
      return row(kind, title, { icon: sign, sub: said[kind] ?? (chat[kind] ? 'Установлена' : none) });
    })}`;

  const { el, close, signal } = formSheet({
    title: 'Редактирование',
    full: true,
    body: html`
      <form class="form">
        ${facePick(face())}
        <div class="actions about-media">${mediaRows()}</div>
        ${field('title', 'Название', { value: chat.title, max: LENGTHS.title })}
        ${field('description', 'Описание', { value: chat.description, max: LENGTHS.about, lines: true })}
        ${field('username', 'Публичная ссылка @', { value: chat.username, max: LENGTHS.name, plain: true })}
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
  });
  const redraw = () => {
    fill($('.face-pick', el)!, pickedFace(face()));
    fill($('.about-media', el)!, mediaRows());
  };
  /** The running uploads. Saving waits for them. */
  let coming: Promise<unknown> = Promise.resolve();
  // Adds the work to the uploads that saving waits for. Each call wraps the earlier promise, so
  // two pictures picked one after the other are both waited for.
  const bring = (button: HTMLElement, work: () => Promise<void>) => {
    const brought = busy(button, work);
    coming = Promise.all([coming, brought]);
    return brought;
  };
  // Carries the sheet's signal, which ties the upload to the life of the sheet.
  const send = async (file: Blob, name: string) => (await upload(file, name, undefined, signal)).url;

  const pickAvatar = async (button: HTMLElement) => {
    const [file] = await pickFiles('image/*');
    if (!file) return;
    await bring(button, async () => {
      changes.avatar = await send(await shrinkPicture(file, 640), 'avatar.jpg');
    });
    redraw();
  };

  const pickMedia = async (kind: Kind, button: HTMLElement) => {
    const { title, accept } = KINDS[kind];
    // Undefined and null differ here, so ?? wouldn't do: after a stored cover is marked for
    // removal, the change is null, and the menu has to offer "Выбрать файл" again and not fall
    // back to the stored cover.
    const has = changes[kind] === undefined ? chat[kind] : changes[kind];
    const choice = await actionSheet(
      [
        { label: has ? 'Заменить' : 'Выбрать файл', icon: 'upload', value: 'pick' },
        !!has && { label: 'Убрать', icon: 'trash', value: 'remove', danger: true },
      ],
      title,
    );
    if (choice === 'remove') {
      changes[kind] = null;
      said[kind] = 'Будет убрана после сохранения';
    }
    // Removal and a dismissed menu both give an empty list, so no upload starts, and the redraw
    // below still shows a removal.
    const [file] = choice === 'pick' ? await pickFiles(accept) : [];
    if (file) await bring(button, () => take(kind, file));
    redraw();
  };

  const take = async (kind: Kind, file: File) => {
    // Returns before anything is recorded, so an earlier choice for this picture stays in force.
    if (file.size > LARGEST_FILE.face) return void toast('Файл больше 15 МБ');
    const gif = file.type === 'image/gif';
    // A GIF counts as moving although its type is an image, because shrinking is meant for still
    // pictures only.
    const still = file.type.startsWith('image/') && !gif;
    if (!still) await movingSize(file);
    toast('Загрузка…');
    // A GIF becomes the ordinary avatar and not the video one, but its note stands below the row
    // where the user picked it.
    if (kind === 'avatar_video' && gif) {
      changes.avatar = await send(file, file.name);
      said[kind] = 'GIF-аватарка загружена — нажмите «Сохранить»';
      return;
    }
    // A still picture is shrunk and sent as a JPEG; a GIF or a video goes out unchanged under its
    // own name.
    changes[kind] = still ? await send(await shrinkPicture(file, 1500), 'banner.jpg') : await send(file, file.name);
    said[kind] = 'Загружено — нажмите «Сохранить»';
  };

  onActs(el, {
    avatar: (button) => pickAvatar(button),
    avatar_video: (button) => pickMedia('avatar_video', button),
    banner: (button) => pickMedia('banner', button),
  });
  const form = $<HTMLFormElement>('form', el)!;
  bus.on(
    `chat:${chat.id}`,
    (now) => {
      // Replaces the parameter itself, since face, mediaRows and pickMedia read it each time they
      // run.
      chat = now;
      takeOver(form, { title: chat.title, description: chat.description, username: chat.username });
      redraw();
    },
    { signal },
  );
  bindForm(form, {
    button: $('.sheet-foot > .btn', el),
    check: ({ title }) => ({ title: !title && 'Введите название' }),
    async submit({ title, description, username }) {
      // Only touched fields get in. An emptied link becomes null, as the service expects no empty
      // string: clearing "trip" sends username: null.
      const texts = touched(form, { title, description, username: username || null });
      // Taken before the first await, so that text typed during the uploads or the request still
      // counts as unsaved.
      const sent = sending(form);
      // Has to come before the body is built, because a running upload writes its address into the
      // changes only when it ends.
      await coming;
      try {
        const body = { ...texts, ...changes };
        // Saves of the same chat share one key and so run one after another. The answer updates
        // the record in the app's state.
        await inTurn(`about ${chat.id}`, async () => upsertChat(await api.patch<Chat>(`/api/chats/${chat.id}`, body)));
      } catch (error) {
        // A toast, since the field that the error is about may be out of sight.
        return showError(error);
      }
      // Reached only after success; a refusal returns above it, so the fields stay marked as
      // changed and can be sent again.
      sent();
      // Text typed during the request isn't saved yet, so the page stays open.
      if (!changesIn(form)) close();
      toast('Сохранено');
      onSaved?.();
    },
  });
}
