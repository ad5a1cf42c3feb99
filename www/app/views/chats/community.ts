/*
 * Creates a group or a channel from one form, whose wording comes from `TEXTS` by type. For a
 * group the members are known before the page opens, while a channel starts with none. The picture
 * uploads as soon as it is chosen, and submitting waits for the promise of that upload. The new
 * chat is stored even when the user has left the page, but only a page that is still open closes
 * itself and shows the chat.
 */
import { LENGTHS } from '#common/limits';
import type { Chat, User } from '#common/types';
import { pickUsers } from '#components/pickers';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { resender } from '#core/net/resend';
import { upload } from '#core/net/upload';
import { showError } from '#kit/actions';
import { choices } from '#kit/choices';
import { pickFiles, shrinkPicture } from '#kit/files';
import { bindForm, field } from '#kit/form';
import { $, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { readyToType } from '#kit/overlays';
import { page } from '#kit/pages';
import { choiceRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { whenTouched } from '#kit/unsaved';
import { openChat } from '#screens';

const TEXTS = {
  group: {
    heading: 'Новая группа',
    name: 'Название группы',
    kind: 'Тип группы',
    closed: 'Частная',
    open: 'Публичная',
    find: 'Есть ссылка @имя, группу находят в поиске',
    create: 'Создать группу',
    link: 'Для публичной группы придумайте ссылку @',
  },
  channel: {
    heading: 'Новый канал',
    name: 'Название канала',
    kind: 'Тип канала',
    closed: 'Частный',
    open: 'Публичный',
    find: 'Есть ссылка @имя, канал находят в поиске',
    create: 'Создать канал',
    link: 'Для публичного канала придумайте ссылку @',
  },
};

const CAMERA = icon('camera', 32);
const CLOSED = 'Не видно в поиске. Вступить можно только по пригласительной ссылке';

/** Lets the user choose a picture with the round button. The returned function waits for the upload and gives its address. */
function pictureButton(button: HTMLButtonElement): () => Promise<string | null> {
  // Without a picture this promise is already resolved with null, so submitting doesn't wait. A
  // failed upload ends in null as well, because `send` catches its errors, and the chat is then
  // created without a picture.
  let address: Promise<string | null> = Promise.resolve(null);
  const send = async (file: File): Promise<string | null> => {
    button.disabled = true;
    fill(button, html`<span class="spin"></span>`);
    try {
      const blob = await shrinkPicture(file, 640);
      const { url } = await upload(blob, 'avatar.jpg');
      const shown = URL.createObjectURL(blob);
      fill(button, html`<img src="${shown}" alt="">`);
      // The object URL keeps the blob in memory until it is revoked, and the image needs it only
      // until it has loaded.
      $('img', button)!.onload = () => URL.revokeObjectURL(shown);
      return url;
    } catch (error) {
      fill(button, CAMERA);
      showError(error);
      return null;
    } finally {
      button.disabled = false;
    }
  };
  button.onclick = async () => {
    const [file] = await pickFiles('image/*');
    // The promise is kept, not its result, so a form sent in the middle of an upload still gets
    // the address. An empty choice leaves the earlier picture in place.
    if (file) address = send(file);
  };
  return () => address;
}

/** Opens the page that creates a group or channel. For a group, the user picks the members first. */
export async function createCommunity(type: 'group' | 'channel', given?: User[]): Promise<void> {
  const members = type === 'channel' ? [] : (given ?? (await pickUsers({ title: 'Участники группы', button: 'Далее' })));
  // An empty array is truthy and passes, as it must for channels. Only a falsy answer from the
  // picker ends here, before a page is opened.
  if (!members) return;
  const text = TEXTS[type];
  const { el, close, signal } = page({
    title: text.heading,
    // `mayLeave` is assigned further down, once the form exists. Passing the constant itself here
    // would throw a ReferenceError, so an arrow looks it up when it is called.
    mayLeave: () => mayLeave(),
    body: html`
      <form class="page-body form community">
        <button type="button" class="community-avatar" title="Выбрать картинку" aria-label="Выбрать картинку">${CAMERA}</button>
        ${field('title', text.name, { max: LENGTHS.title })}
        ${field('description', 'Описание (необязательно)', { max: LENGTHS.about, lines: true })}
        <h2 class="section">${text.kind}</h2>
        <div class="list" role="radiogroup" aria-label="${text.kind}">
          ${choiceRow('closed', text.closed, true, { icon: 'lock', sub: CLOSED })}
          ${choiceRow('open', text.open, false, { icon: 'globe', sub: text.find })}
        </div>
        <div class="community-link" hidden>
          ${field('username', 'Публичная ссылка @', { max: LENGTHS.name, plain: true, hint: 'Латиница, цифры и _, от 4 символов' })}
        </div>
        ${type === 'group' && html`<h2 class="section">Участники: ${members.length}</h2>`}
        <button class="btn primary wide">${text.create}</button>
      </form>`,
  });

  const form = $<HTMLFormElement>('form', el)!;
  readyToType($('input', form));
  const mayLeave = whenTouched(form);
  const picture = pictureButton($<HTMLButtonElement>('.community-avatar', form)!);
  // Hiding the field doesn't clear it. That is why `check` and `submit` ask `isOpen()` and don't
  // go by the text in the field.
  const kind = choices($('[role="radiogroup"]', form)!, (chosen) => {
    $('.community-link', form)!.hidden = chosen !== 'open';
  });
  const resend = resender();
  const isOpen = () => kind.value === 'open';

  bindForm(form, {
    check: ({ username }) => ({ username: isOpen() && !username && text.link }),
    async submit({ title, description, username }) {
      // Spreading `false` adds nothing: with the closed kind and `abc` left in the hidden field,
      // `wanted` has no `username` and `is_public` is false.
      const wanted = { type, title, description, ...(isOpen() && { username }), is_public: isOpen(), members: members.map(({ id }) => id) };
      const chat = await resend(wanted, async (key) => api.post<Chat>('/api/chats', { ...wanted, avatar: await picture(), key }));
      // Comes before the look at the signal, because the chat exists on the service by now and
      // belongs in the list whether or not this page is still open.
      upsertChat(chat);
      // The user may have left this page and be writing to somebody else.
      if (signal.aborted) return;
      close(true);
      await openChat(chat.id);
      // People can forbid others to add them to groups.
      if (chat.members_count! <= members.length) toast('Добавлены не все: остальным отправьте ссылку-приглашение');
    },
  });
}
