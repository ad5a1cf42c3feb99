/*
 * Draws a shared contact as a card, with one button below it for the best way to reach them.
 */
import { avatar } from '#kit/avatar';
import { html } from '#kit/html';
import { type Body, ending } from './frame';

export const contact: Body<'contact'> = (frame) => {
  const { message, sender, head } = frame;
  const { user_id, name, username, phone, avatar: picture, color } = message.media ?? {};
  const card = html`${avatar({ id: user_id ?? 0, name, avatar: picture, color }, 46)}<span class="grow"><span class="name">${name}</span>${
    username ? `@${username}` : phone
  }</span>`;
  // An account goes before a phone number. The link keeps only digits and plus signs: "+1 (555)
  // 010-99" becomes "+155501099". With neither there is no button.
  const way = user_id
    ? html`<button class="btn small wide" data-act="write">Написать</button>`
    : phone && html`<a class="btn small wide" href="tel:${phone.replace(/[^+\d]/g, '')}">Позвонить</a>`;
  return {
    content: html`${sender}${head}${
      user_id ? html`<button class="m-card" data-act="person">${card}</button>` : html`<div class="m-card">${card}</div>`
    }${way}${ending(frame)}`,
  };
};
