/*
 * Opens a sheet with a spinner, loads the people who have read a message and puts them in the
 * spinner's place, or a line saying that there are none yet; choosing a person closes the sheet
 * and opens their page.
 */
import type { Message } from '#common/types';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { openUser } from '#screens';

/** Lists the members who have read a message. */
export async function showReaders({ id }: Message): Promise<void> {
  const { body, close, signal } = sheet({ title: 'Прочитали', body: html`<div class="empty"><span class="spin"></span></div>` });
  try {
    const readers = await api.get(`/api/messages/${id}/readers`, { as: answers.people, signal });
    fill(
      body,
      readers.length
        ? html`<div class="actions">${readers.map(
            (user) => html`
              <button class="item" data-id="${user.id}">
                ${avatar(user, 38)}<span class="grow"><span class="name">${user.name}</span></span>${icon('checks', 20, 'tick')}
              </button>`,
          )}</div>`
        : html`<div class="empty"><p>Пока никто не прочитал</p></div>`,
    );
  } catch (error) {
    return showError(error);
  }
  body.addEventListener('click', (event) => {
    // One listener on the body serves all the rows. A click outside a row finds no id and does
    // nothing; a found id is a string, hence the conversion below.
    const reader = (event.target as Element).closest<HTMLElement>('.item')?.dataset.id;
    if (!reader) return;
    close();
    void openUser(Number(reader));
  });
}
