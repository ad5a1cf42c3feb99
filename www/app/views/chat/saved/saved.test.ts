/*
 * Drives the bar of folders and tags and the notes panel through a real chat page with a scripted
 * service. Each test picks up a request with `service.next` and answers it when it likes, which
 * makes overtaking answers and failures repeatable. The setup opens chat 7 with two messages, the
 * folders 3 and 4 and one tag.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Message } from '#common/types';
import { savedFolders } from '#core/chats/opentopics';
import { addPending, answerPending } from '#core/messages/pending';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { openChat } from '../open';
import { type ChatView, openPages } from '../view';

let view: ChatView;
const me = { id: 1, name: 'Я' };
/**
 * The time equals the id, so both give the same order.
 */
const note = (id: number, text: string): Message => ({ id, chat_id: 7, type: 'text', text, created_at: id, sender: me });
/**
 * Part of the text is enough: 'кино' finds the button '#кино'.
 */
const tab = (label: string) => $$('.saved-bar button', view.el).find(({ textContent }) => textContent!.includes(label))!;
/**
 * Compares the first text node alone, without anything else that the bubble holds.
 */
const shown = () => $$('.saved-notes .m-text', view.el).map(({ firstChild }) => firstChild?.textContent);

beforeEach(async () => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = me;
  state.chats.set(7, { id: 7, type: 'private', title: 'Избранное', saved: true, member: true });
  await openChat(7);
  view = openPages.get(7)!;
  (await service.next('GET /api/chats/7/messages')).answer([note(1, 'раз'), note(2, 'два')]);
  const folders = [3, 4].map((id) => ({ id, name: `Папка ${id}`, emoji: '', count: 1 }));
  // The null and the empty object come before the real folders, which must appear in spite of
  // them.
  (await service.next('GET /api/saved/meta')).answer({ folders: [null, {}, ...folders], tags: [{ tag: 'кино', count: 1 }] });
  // The tests click the tabs at once, so the bar has to be there.
  await until(() => expect(tab('Папка 4')).toBeTruthy());
});
afterEach(() => {
  closeAllPages();
  // The tests share chat 7, and its messages must not carry over.
  state.msgs.clear();
});

test('of two quick choices the last one counts, and only an open folder takes what is written', async () => {
  expect(tab('кино').textContent).toBe('#кино');
  tab('Папка 3').click();
  const early = await service.next('GET /api/saved/messages?folder=3');
  tab('Папка 4').click();
  expect(savedFolders.get(7)).toBe(4);
  (await service.next('GET /api/saved/messages?folder=4')).answer([note(2, 'два')]);
  await until(() => expect(shown()).toEqual(['два']));
  // Folder 3 answers after folder 4 was chosen and drawn.
  early.answer([note(1, 'раз')]);
  tab('кино').click();
  expect(savedFolders.has(7)).toBe(false);
  (await service.next('GET /api/saved/messages?tag=')).answer([]);
  await until(() => expect($('.saved-notes .empty', view.el)?.textContent).toBe('Нет сообщений с этим тегом'));
  tab('Все').click();
  // Without a choice the panel is gone and the conversation's own scroller is back.
  expect($('.saved-notes', view.el)).toBeNull();
  expect(view.scroller.hidden).toBe(false);
});

test('a note on its way stands in its own folder alone', async () => {
  tab('Папка 3').click();
  (await service.next('GET /api/saved/messages?folder=3')).answer([]);
  // No folder is named here, yet the copy has to appear in folder 3, the open one.
  const { temp } = addPending(7, { type: 'text', text: 'три' });
  await until(() => expect(shown()).toEqual(['три']));
  tab('Папка 4').click();
  (await service.next('GET /api/saved/messages?folder=4')).answer([note(2, 'два')]);
  // The copy of 'три' still waits, but belongs to folder 3.
  await until(() => expect(shown()).toEqual(['два']));
  answerPending(temp!, { ...note(9, 'три'), saved_folder: 3 });
});

test('a folder that does not load says so instead of being empty', async () => {
  tab('Папка 3').click();
  (await service.next('GET /api/saved/messages')).answer({ error: 'Сервис отдыхает' }, 500);
  const again = await until(() => {
    const button = $('.saved-notes [data-act="again"]', view.el);
    expect(button).toBeTruthy();
    return button!;
  });
  expect($('.saved-notes', view.el)!.textContent).toContain('Сервис отдыхает');
  // The button runs the same load again, and its success replaces the error.
  again.click();
  (await service.next('GET /api/saved/messages')).answer([note(1, 'раз')]);
  await until(() => expect(shown()).toEqual(['раз']));
});
