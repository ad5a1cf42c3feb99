/*
 * Shows the form for a new server and, once the server is created, opens it. The template, the
 * icon's address and the running upload live in variables next to the form, because the form's own
 * fields carry just the texts. The icon is uploaded as soon as it is picked, and submitting waits
 * for that upload before it builds the request. The created chat goes into the store first, and
 * the page then closes and gives way to the new server.
 */
import { LENGTHS } from '#common/limits';
import type { Chat } from '#common/types';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { resender } from '#core/net/resend';
import { upload } from '#core/net/upload';
import { busy, onActs, showError } from '#kit/actions';
import { choices } from '#kit/choices';
import { pickFiles, shrinkPicture } from '#kit/files';
import { bindForm, field } from '#kit/form';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { choiceRow, flip, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { whenTouched } from '#kit/unsaved';
import { openCatalog, openServer } from '../screens';
import '../order/automodnotice';
import '../server.css';
import '../people/gamestatus';

/**
 * The key is what gets sent as `template`; the tuple holds the emoji, the name and the
 * description, in the order unpacked below.
 */
const TPL = {
  gaming: ['🎮', 'Игровой', 'Лобби, игровые голосовые, поиск тиммейтов, стрим'],
  community: ['🌐', 'Сообщество', 'Объявления, правила, общение, голос и видео'],
  friends: ['🍕', 'Друзья', 'Чат, мемы, тусовка и кино-вечер'],
  study: ['📚', 'Учёба', 'Вопросы, материалы, конференция'],
  empty: ['✨', 'С нуля', 'Один текстовый и один голосовой канал'],
};

/**
 * The row marked here must match the initial `template` in `createServer`, which changes only when
 * the user picks another row.
 */
const templates = Object.entries(TPL).map(([key, [emoji, name, about]]) =>
  choiceRow(key, name, key === 'gaming', { picture: html`<span class="srv-emoji">${emoji}</span>`, sub: about }),
);

const noIcon = html`${icon('camera', 36)}<span>Иконка</span>`;

export function createServer(): void {
  let template = 'gaming';
  let avatar: string | null = null;
  /** The running upload of the icon: the server is created after it. */
  let coming: Promise<unknown> | undefined;
  const resend = resender();
  const body = h(html`
    <div class="page-body">
      <div class="srv-new">
        <b>🏕️</b><h2>Создайте свой сервер</h2>
        <p>Место для вас и друзей: текстовые каналы, голосовые и видеокомнаты — заходите, когда хотите</p>
      </div>
      <button type="button" class="btn ghost wide" data-act="catalog">Или найдите готовый в каталоге</button>
      <h2 class="section" id="srv-templates">Шаблон</h2>
      <div class="list" role="radiogroup" aria-labelledby="srv-templates">${templates}</div>
      <form class="form srv-form">
        <button type="button" class="srv-icon" data-act="icon">${noIcon}</button>
        ${field('title', 'Название сервера', { max: LENGTHS.title })}
        ${field('description', 'Описание (необязательно)', { max: LENGTHS.about, lines: true })}
        <div class="list">${switchRow('public', 'Публичный сервер', false, { sub: 'Сервер можно найти в поиске по ссылке @' })}</div>
        <div class="srv-link" hidden>${field('username', 'Ссылка @', { max: LENGTHS.name, plain: true, hint: 'Латиница, цифры и _, от 4 символов' })}</div>
        <button class="btn primary wide">Создать сервер</button>
      </form>
    </div>`);
  // `mayLeave` guards a form that has been touched, which is why the successful submit closes the
  // page with `true`.
  const entry = page({ title: 'Новый сервер', body, mayLeave: whenTouched(body) });
  const { signal } = entry;
  // The switch is a button, not a form field, so its state is read from its ARIA attribute.
  const isPublic = () => $('[data-act="public"]', body)?.ariaChecked === 'true';

  async function pickIcon(button: HTMLElement): Promise<void> {
    const [file] = await pickFiles('image/*');
    if (!file) return;
    // The former icon is given up before the new upload starts. If that upload does not finish,
    // `avatar` stays null and the server is not created with a picture the user has replaced.
    avatar = null;
    fill(button, html`<i class="spin"></i>`);
    const send = async () => {
      avatar = (await upload(await shrinkPicture(file, 640), 'avatar.jpg', undefined, signal)).url;
    };
    // Stored before it is awaited, so that a submit during the upload can wait for the same
    // promise.
    coming = busy(button, send);
    await coming;
    // Replaces the spinner either way: with the picture, or with the camera placeholder when no
    // address came back.
    fill(button, avatar ? html`<img src="${mediaUrl(avatar)}" alt="Иконка">` : noIcon);
  }

  choices($('[role="radiogroup"]', body)!, (value) => {
    template = value;
  });
  onActs(body, {
    catalog: () => void openCatalog(),
    icon: (button) => void pickIcon(button).catch(showError),
    public(element) {
      // `flip` returns the new state of the switch, so the link field shows exactly while the
      // server is public.
      $('.srv-link', body)!.hidden = !flip(element);
    },
  });
  bindForm($<HTMLFormElement>('form', body)!, {
    // The link is required only for a public server; otherwise its field is hidden and a message
    // there could not be seen.
    check: ({ title, username }) => ({
      title: !title && 'Введите название сервера',
      username: isPublic() && !username && 'Придумайте ссылку @ для публичного сервера',
    }),
    async submit({ title, description, username }) {
      // Passes straight on when no icon was picked. `avatar` must be read after this, or the
      // request would go out with null during an upload.
      await coming;
      // For a private server the spread of `false` adds nothing, so a link typed before the switch
      // was turned off is not sent.
      const server = { title, description, template, avatar, is_public: isPublic(), ...(isPublic() && { username }) };
      const { chat } = await resend(server, (key) => api.post<{ chat: Chat }>('/api/servers', { ...server, key }));
      const known = upsertChat(chat);
      // The chat has been stored by now because the server exists either way. If the page has
      // gone, the user is not pulled into the new server.
      if (signal.aborted) return;
      entry.close(true);
      haptic(30);
      toast('Сервер создан 🎉');
      await openServer(known);
    },
  });
}
