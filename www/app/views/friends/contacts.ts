/*
 * Fills a pane with a button that opens the discovery page and, below it, the list of saved
 * contacts. The last answer is kept in `known`: `reload` asks for a new one, while the returned
 * `draw` only rebuilds the rows from it and works out each friendship state again.
 */
import type { ContactEntry } from '#common/types';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { $, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { remote } from '#kit/remote';
import { emptyState, skeletonList } from '#kit/states';
import { discoverPage } from '#screens';
import { friendshipWith, peopleCard } from './people';
import type { Part } from './tab';

const NO_CONTACTS = emptyState('userEdit', 'Контактов пока нет', 'Добавьте человека из его профиля');

/** The user's note about a contact; without one, the real name and username. */
function about({ user, name, note }: ContactEntry): string {
  if (note) return note;
  const login = user.username ? `@${user.username}` : '';
  return [user.real_name !== name && user.real_name, login].filter(Boolean).join(' · ');
}

/** The tab with people whom the user has saved under a name of their own. */
export function contacts(pane: HTMLElement, signal: AbortSignal): Part {
  fill(
    pane,
    html`
      <p class="note">Сохраняйте любых людей в контакты и подписывайте как удобно — имя увидите только вы. Откройте профиль → ⋮ → «Добавить в контакты».</p>
      <button type="button" class="btn wide">${icon('users', 22)}Найти знакомых из телефонной книги</button>
      <div></div>`,
  );
  $('.btn', pane)!.onclick = () => void discoverPage();
  const box = pane.lastElementChild as HTMLElement;
  let known: readonly ContactEntry[] = [];
  let show: ReturnType<typeof peopleCard> | undefined;

  // The saved name replaces the account's own in the row, while `friendshipWith` gets the user
  // unchanged.
  const draw = () =>
    show?.(known.map((entry) => ({ user: { ...entry.user, name: entry.name }, friend: friendshipWith(entry.user), sub: about(entry) })));
  const { reload } = remote(box, {
    load: () => api.get('/api/contacts', { as: answers.contacts }),
    draw(answer) {
      known = answer;
      if (!known.length) {
        // Without a card `draw` does nothing, and the next answer with contacts clears the box and
        // builds a new one.
        show = undefined;
        return NO_CONTACTS;
      }
      if (!show) {
        box.replaceChildren();
        show = peopleCard(box, 'Контакты', signal);
      }
      return draw();
    },
    waits: html`<div class="list">${skeletonList(4)}</div>`,
    signal,
  });
  return { draw, reload: () => void reload() };
}
