/*
 * Checks which chats a folder takes in, and what happens when the service refuses a change. The
 * first part runs `inFolder` over a table of chats. The second presses through the editor and the
 * menu in a page, while `service` catches each request and the test answers it with an error.
 */
import { expect, test, vi } from 'vitest';
import type { Chat, FolderRule } from '#common/types';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { editFolder, folderMenu } from './foldereditor';
import { inFolder } from './folders';

const person = { id: 7, name: 'Марина' };
const chat = (fields: Partial<Chat>): Chat => ({ id: 1, type: 'private', title: '', ...fields });

test.each<[string, Chat, FolderRule[], boolean]>([
  ['a person', chat({ peer: person }), ['private'], true],
  ['a bot is no person', chat({ peer: { ...person, is_bot: true } }), ['private'], false],
  ['a bot', chat({ peer: { ...person, is_bot: true } }), ['group', 'bot'], true],
  ['saved messages', chat({ saved: true }), ['private'], true],
  [
    'a secret chat only counts as unread',
    chat({ type: 'secret', peer: person, unread: 0 }),
    ['private', 'group', 'channel', 'bot', 'unread'],
    false,
  ],
  ['unread', chat({ type: 'channel', unread: 3 }), ['unread'], true],
])('%s', (_name, given, types, accepted) => {
  // `chats` is empty here, so the types alone decide.
  expect(inFolder(given, { id: 'a', name: 'A', chats: [], types })).toBe(accepted);
  // A chat listed by its id belongs to the folder whatever the types say, even in the rows that
  // expect false above.
  expect(inFolder(given, { id: 'a', name: 'A', chats: [given.id], types })).toBe(true);
});

test('a folder that the service refuses to save or to remove says so and stays as it was', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  const old = { id: 'a', name: 'Дача', chats: [5], types: [] };
  state.me = { id: 1, name: 'Я', folders: [old] };
  // The sheets appear with a delay. Until the button is there, `click` on undefined throws, and
  // `waitFor` tries again.
  const press = (label: string) =>
    vi.waitFor(() =>
      $$('button')
        .findLast((button) => button.textContent!.includes(label))!
        .click(),
    );
  const refuse = async (folders: unknown[], error: string) => {
    const request = await service.next('PUT /api/me/folders');
    // Along with the new list, the request has to carry the folders as they were before the
    // change.
    expect(request.body).toEqual({ folders, seen: { folders: [old] } });
    request.answer({ error }, 400);
    await vi.waitFor(() => expect($$('.toast').map((toast) => toast.textContent)).toContain(error));
    expect(state.me?.folders).toEqual([old]);
  };

  editFolder(old);
  const name = $<HTMLInputElement>('.folder-editor input')!;
  name.value = ' Сад ';
  name.dispatchEvent(new Event('input'));
  await press('Группы');
  await press('Сохранить');
  await refuse([{ ...old, name: 'Сад', types: ['group'] }], 'Папок слишком много');
  // The sheet is still open with the text as it was typed, spaces included, although the request
  // held the trimmed name.
  expect($<HTMLInputElement>('.sheet:not([inert]) input')!.value).toBe(' Сад ');
  // Not awaited, because the promise settles only after the presses and the refusal below.
  void folderMenu('a');
  await press('Удалить папку');
  await vi.waitFor(() => expect($('.modal')).toBeTruthy());
  $('.modal .btn.danger')!.click();
  await refuse([], 'Не сейчас');
});
