/*
 * Registers one made-up feature, opens a private chat that holds a single poll and uses the
 * feature's entries as a user would. The act and the menu lines all report to the same mock, so
 * the order and arguments of its calls show that each place passes on what it should. The steps
 * build on each other: the service has to answer before the message can be pressed, and one menu
 * is settled before the next opens.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { isKind } from '#common/messages/content';
import type { Message } from '#common/types';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$, html } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { addFeature } from './feature';
import { openChat } from './open';
import { openPages } from './view';

const done = vi.fn();
/**
 * Reports only the last argument, which differs by menu: the message in the message menu, the view
 * in the chat and attach menus, the text in the send menu.
 */
const choice = { icon: 'poll', when: () => true, run: (...about: unknown[]) => done(about.at(-1)) } as const;

addFeature({
  covers: [
    {
      when: (message) => isKind(message, 'poll'),
      body: ({ message }) => ({ content: html`<button data-act="vote">${(message as Message<'poll'>).media?.question}</button>` }),
    },
  ],
  messageActs: { vote: (_, message) => done(message.id) },
  messageMenu: [{ ...choice, key: 'closePoll', label: 'Завершить опрос' }],
  chatMenu: [{ ...choice, key: 'polls', label: 'Все опросы' }],
  attachMenu: [{ ...choice, key: 'oldPoll', label: 'Прошлый опрос' }],
  sendMenu: [{ ...choice, key: 'asPoll', label: 'Как опрос' }],
  fieldParts: [
    {
      key: 'pollBar',
      at: 'above',
      markup: html`<div class="poll-bar"></div>`,
      draw: (view) => (view.$('.poll-bar')!.textContent = view.chat.title),
    },
  ],
});

afterAll(() => closeAllPages());

const press = (element: Element | null | undefined, type = 'click') =>
  element!.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
/**
 * Menus appear some time after the press, so this waits for a button with exactly this label.
 */
const pick = async (label: string) => {
  const button = await vi.waitUntil(() => $$('.sheet button, .ctx-menu button').find(({ textContent }) => textContent?.trim() === label));
  press(button);
};

test('a feature adds its messages, its choices in every menu and what stands around the field', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  const poll: Message = { id: 5, chat_id: 7, type: 'poll', created_at: 0, sender: { id: 2, name: 'Лена' }, media: { question: 'Куда?' } };
  state.chats.set(7, { id: 7, type: 'private', title: 'Лена', member: true, last_message: poll });
  await openChat(7);
  (await service.next('GET /api/chats/7/messages')).answer([poll]);
  const view = openPages.get(7)!;
  const vote = await vi.waitUntil(() => $('[data-act="vote"]', view.list));
  expect(vote.textContent).toBe('Куда?');
  expect(view.$('.poll-bar')!.textContent).toBe('Лена');

  press(vote);
  press(vote.parentElement, 'contextmenu');
  await pick('Завершить опрос');
  press(view.$('[data-act="chat-menu"]'));
  await pick('Все опросы');
  press(view.$('[data-act="attach"]'));
  await pick('Прошлый опрос');
  view.ta!.value = 'Лес или море?';
  press(view.$('.send'), 'contextmenu');
  await pick('Как опрос');
  // The picked line runs only after its menu has resolved, so the fifth call may come later than
  // the last press.
  await vi.waitUntil(() => done.mock.calls.length === 5);
  expect(done.mock.calls.flat()).toEqual([5, poll, view, view, 'Лес или море?']);
});
