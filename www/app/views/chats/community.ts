import { pickUsers } from '#components/pickers';
import { api } from '#core/api';
import { upsertChat } from '#core/chats';
import type { Chat, User } from '#core/types';
import { upload } from '#core/upload';
import { busy, showError } from '#kit/actions';
import { compressImage, pickFiles } from '#kit/files';
import { $, $$, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { readyToType } from '#kit/overlays';
import { page } from '#kit/pages';
import { toast } from '#kit/toast';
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

/** The page on which a group or channel is made. A group first asks for its members. */
export async function createCommunity(type: 'group' | 'channel', given?: User[]): Promise<void> {
  const members = type === 'channel' ? [] : (given ?? (await pickUsers({ title: 'Участники группы', button: 'Далее' })));
  if (!members) return;
  const text = TEXTS[type];
  const choice = (open: boolean) => html`
    <button class="item" type="button" role="radio" aria-checked="${!open}" data-open="${open && '1'}">
      ${icon(open ? 'globe' : 'lock', 22)}
      <span class="grow">${open ? text.open : text.closed}<small>${open ? text.find : 'Не видно в поиске. Вступить можно только по пригласительной ссылке'}</small></span>
      <span class="check radio${!open && ' on'}"></span>
    </button>`;
  const { el, close } = page({
    title: text.heading,
    body: html`
      <form class="page-body community" novalidate>
        <button type="button" class="community-avatar" title="Выбрать картинку" aria-label="Выбрать картинку">${CAMERA}</button>
        <label class="field"><input name="title" maxlength="80" placeholder=" "><span>${text.name}</span></label>
        <label class="field"><textarea name="description" maxlength="500" placeholder=" "></textarea><span>Описание (необязательно)</span></label>
        <div class="section">${text.kind}</div>
        <div class="list" role="radiogroup">${choice(false)}${choice(true)}</div>
        <div class="community-link" hidden>
          <label class="field"><input name="username" maxlength="32" autocapitalize="none" autocomplete="off" spellcheck="false" placeholder=" "><span>Публичная ссылка @</span></label>
          <p class="hint">Латиница, цифры и _, от 4 символов</p>
        </div>
        ${type === 'group' && html`<div class="section">Участники: ${members.length}</div>`}
        <button class="btn primary wide">${text.create}</button>
      </form>`,
  });

  const form = $<HTMLFormElement>('form', el)!;
  readyToType($('input', form));
  let open = false;
  /** The address of the chosen picture, once it is uploaded. */
  let avatar: Promise<string | null> | null = null;

  const choices = $$('[role="radio"]', form);
  for (const row of choices) {
    row.onclick = () => {
      open = !!row.dataset.open;
      for (const other of choices) {
        other.ariaChecked = String(other === row);
        $('.check', other)?.classList.toggle('on', other === row);
      }
      $('.community-link', form)!.hidden = !open;
    };
  }

  const picture = $<HTMLButtonElement>('.community-avatar', form)!;
  picture.onclick = async () => {
    const [file] = await pickFiles('image/*');
    if (file) avatar = take(file);
  };
  const take = async (file: File): Promise<string | null> => {
    picture.disabled = true;
    fill(picture, html`<span class="spin"></span>`);
    try {
      const { blob } = await compressImage(file, 640);
      const { url } = await upload(blob, 'avatar.jpg');
      const shown = URL.createObjectURL(blob);
      fill(picture, html`<img src="${shown}" alt="">`);
      $('img', picture)!.onload = () => URL.revokeObjectURL(shown);
      return url;
    } catch (error) {
      fill(picture, CAMERA);
      showError(error);
      return null;
    } finally {
      picture.disabled = false;
    }
  };

  form.onsubmit = (event) => {
    event.preventDefault();
    const value = (name: string): string => form[name].value.trim();
    const username = value('username');
    if (open && !username) {
      toast(text.link);
      return form.username.focus();
    }
    void busy($('.primary', form), async () => {
      const chat = await api.post<Chat>('/api/chats', {
        type,
        title: (form.elements.namedItem('title') as HTMLInputElement).value.trim(),
        description: value('description'),
        ...(open && { username }),
        is_public: open,
        avatar: await avatar,
        members: members.map((user) => user.id),
      });
      upsertChat(chat);
      close(true);
      await openChat(chat.id);
    });
  };
}
