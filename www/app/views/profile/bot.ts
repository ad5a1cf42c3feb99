/*
 * Opens a sheet for a bot's name, description and picture, and sends the changes in one PATCH when
 * the user saves. A chosen picture is uploaded straight away, but the bot doesn't get it yet: its
 * address waits in `picture` and is merged with the changed text fields in submit. The sheet
 * closes and `onDone` runs only after the request has succeeded.
 */
import { LENGTHS } from '#common/limits';
import type { User } from '#common/types';
import { facePick, pickedFace } from '#components/facepick';
import { api } from '#core/api';
import { upload } from '#core/net/upload';
import { busy, onActs, showError } from '#kit/actions';
import { during } from '#kit/during';
import { pickFiles, shrinkPicture } from '#kit/files';
import { bindForm, field } from '#kit/form';
import { $, fill, html } from '#kit/html';
import { toast } from '#kit/toast';
import { touched } from '#kit/touched';
import { formSheet } from '#kit/unsaved';

/** Edits a bot's profile. Nothing is public before the user saves. */
export function editBot(bot: User, onDone?: () => void): void {
  /** Stays empty, and isn't sent, until the user changes the picture. */
  let picture: { avatar?: string | null } = {};

  const { el, close, signal } = formSheet({
    title: `Бот @${bot.username}`,
    full: true,
    body: html`
      <form class="form">
        ${facePick(bot)}
        ${field('name', 'Имя бота', { value: bot.name, max: LENGTHS.bot })}
        ${field('description', 'Описание', { value: bot.bot_description || bot.bio, max: LENGTHS.about, lines: true })}
        ${bot.avatar && html`<button type="button" class="btn small danger" data-act="remove">Удалить аватар</button>`}
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
  });
  // Keeps the choice for saving and redraws the preview from a copy, so `bot` itself stays as it
  // was. A null url means removal: it is sent as `avatar: null`, unlike an empty `picture`, which
  // sends nothing.
  const show = (url: string | null) => {
    picture = { avatar: url };
    fill($('.face-pick', el)!, pickedFace({ ...bot, avatar: url }));
  };

  onActs(el, {
    remove: () => show(null),
    async avatar(button) {
      const [file] = await pickFiles('image/*');
      if (!file) return;
      await busy(button, async () => {
        // show() comes last, so if shrinking or uploading fails, the picture chosen before and its
        // preview stay.
        await during('Загрузка…', async () => show((await upload(await shrinkPicture(file, 640), 'bot.jpg', undefined, signal)).url));
        toast('Фото загружено — нажмите «Сохранить»');
      });
    },
  });
  const form = $<HTMLFormElement>('form', el)!;
  bindForm(form, {
    button: $('.sheet-foot > .btn', el),
    check: ({ name }) => ({ name: !name && 'Введите имя бота' }),
    async submit({ name, description }) {
      try {
        // If the user has only removed the picture, the body is `{ avatar: null }`, because
        // touched() leaves out fields that weren't changed.
        await api.patch(`/api/bots/${bot.id}`, { ...touched(form, { name, description }), ...picture });
      } catch (error) {
        // Returns before close(), so the sheet stays open with the typed text and the user can try
        // again.
        return showError(error);
      }
      close();
      toast('Бот обновлён ✅');
      onDone?.();
    },
  });
}
