/*
 * Walks through the import page as a user would, from the file picker to the result, with the
 * upload and the service simulated. The helpers build on each other: one picks a file, another
 * goes on to the preview, and the tests start from there. Since the page works asynchronously,
 * most steps are repeated until the expected button or text is there. What counts is the text on
 * the page and the body of each request.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ExportAnalysis } from '#common/records/importer';
import type { User } from '#common/types';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { openImport } from './page';

/**
 * Two authors, one of them marked as the user, lead to a private chat with the other one
 * preselected. The title has 90 characters, so that it has to be cut.
 */
const FOUND: ExportAnalysis = {
  token: 't1',
  source: 'telegram',
  title: 'М'.repeat(90),
  count: 12480,
  first_date: Date.UTC(2019, 4, 3, 9),
  last_date: Date.UTC(2026, 11, 28, 9),
  media: 936,
  missing: 14,
  media_in_archive: false,
  too_many: false,
  authors: [
    { key: 'a', name: 'Алексей', count: 6902, me: true },
    { key: 'm', name: 'Марина', count: 5578, me: false },
  ],
};

/**
 * Reads the last match, which is the page on top. White space, including no-break spaces, becomes
 * one plain space, so numbers such as "12 480" can be compared.
 */
const text = (selector = '.page') => $$(selector).at(-1)!.textContent!.replace(/\s+/g, ' ');
/**
 * Looks for the button again until it exists, and only in the last matching root, so a button with
 * the same words on a lower page isn't pressed.
 */
const press = (words: string, root = '.page') =>
  until(() => {
    const button = $$('button', $$(root).at(-1)!).find(({ textContent }) => textContent!.includes(words));
    expect(button, words).toBeTruthy();
    button!.click();
  });
/** The active buttons of each author: "Это я", "Собеседник". */
const marks = () => $$('.import-author').map((row) => $$('.chip.active', row).map(({ textContent }) => textContent));

/**
 * A size can be claimed without creating that many bytes. `size` and `files` are read-only, so
 * both are redefined on the objects themselves.
 */
async function choose(size?: number): Promise<void> {
  await press('Выбрать файл экспорта');
  const input = await until(() => $<HTMLInputElement>('input[type=file]') ?? Promise.reject(new Error('no picker')));
  const file = new File(['{}'], 'export.zip');
  if (size) Object.defineProperty(file, 'size', { value: size });
  Object.defineProperty(input, 'files', { value: [file] });
  input.dispatchEvent(new Event('change'));
}

/**
 * Ends at the preview. The argument replaces single fields of the analysis.
 */
async function read(found: Partial<ExportAnalysis> = {}): Promise<void> {
  openImport();
  await choose();
  const request = await service.next('POST /api/import/parse');
  expect(request.body).toEqual({ url: '/uploads/x.zip', name: 'export.zip', zone: Intl.DateTimeFormat().resolvedOptions().timeZone });
  request.answer({ ...FOUND, ...found });
  await until(() => expect(text()).toContain('Кто есть кто'));
}

// Sending calls `onload` at once with status 200 and an address, so an upload succeeds without a
// network. The user must be set, because the picker for the other person leaves out the user's own
// id.
beforeEach(() => {
  closeAllPages();
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Алексей' } as typeof state.me;
  vi.spyOn(XMLHttpRequest.prototype, 'status', 'get').mockReturnValue(200);
  vi.spyOn(XMLHttpRequest.prototype, 'responseText', 'get').mockReturnValue('{"url":"/uploads/x.zip"}');
  vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
    this.onload?.(new ProgressEvent('load'));
  });
});

test('an author is either the user or the other person, and a look at the group forgets nothing', async () => {
  await read();
  expect(text()).toMatch(/Telegram · 12 480 сообщений3 мая 2019.*— 28 декабря 2026.*936файлов2автора/);
  expect(text()).toContain('Нет в экспорте: 14 файлов — выберите ZIP-архив вместе с папками photos, video_files и т. д. Вместо них');
  expect(marks()).toEqual([['Это я'], ['Собеседник']]);
  // "m" was the other person. Marking it as the user clears that role, so both authors now carry
  // the same mark.
  $('[data-act="mine"][data-id="m"]')!.click();
  expect(marks()).toEqual([['Это я'], ['Это я']]);
  $('[data-act="other"][data-id="a"]')!.click();
  expect(marks()).toEqual([['Собеседник'], ['Это я']]);
  // A group has no button for the other person, so only the user's mark on "m" can be seen. The
  // choice of "a" stays in the plan and shows again below.
  $('[data-value="group"]')!.click();
  expect(marks()).toEqual([[], ['Это я']]);
  // The prefix "Импорт: " takes 8 characters, so 72 of the 90 remain in a title of 80.
  expect($<HTMLInputElement>('input[name="title"]')!.value).toBe(`Импорт: ${'М'.repeat(72)}`);
  expect(text('.sheet-foot')).toContain('Импортировать');
  $('[data-value="contact"]')!.click();
  expect(marks()).toEqual([['Собеседник'], ['Это я']]);
});

test('a request goes to the chosen person; when it fails, all begins with the same history', async () => {
  await read();
  await press('Отправить запрос');
  await until(() => expect(document.body.textContent).toContain('Выберите собеседника'));
  await press('Выбрать собеседника');
  (await service.next('GET /api/friends')).answer({ friends: [{ id: 7, name: 'Марина Соколова' } as User], incoming: [], outgoing: [] });
  await press('Марина Соколова', '.sheet');
  await until(() => expect(text()).toContain('Ему придёт запрос на перенос истории'));
  // "m" was preselected, so this press takes the mark away. The request then needs a confirmation
  // and carries null as `peer_key`.
  $('[data-act="other"][data-id="m"]')!.click();
  await press('Отправить запрос');
  await press('Продолжить', '.modal');
  const failed = await service.next('POST /api/import/run');
  // `toEqual` ignores properties that are undefined, so the unset `twice` doesn't matter here.
  expect(failed.body).toEqual({ token: 't1', me: ['a'], title: `Импорт: ${'М'.repeat(72)}`, peer_id: 7, peer_key: null });
  failed.answer({ error: 'Пользователь ограничил круг лиц' }, 403);
  // The preview is built anew from the same analysis: the chosen person is gone and the marks from
  // the file are back.
  await until(() => expect(text()).toContain('Выбрать собеседника'));
  expect(marks()).toEqual([['Это я'], ['Собеседник']]);
});

// Nobody is marked as the user, so a confirmation comes before the request. The body has no peer
// fields, because the target is a group.
test('three authors make a group; one tells who one is, or goes on as a stranger', async () => {
  await read({ authors: [...FOUND.authors, { key: 'x', name: '', count: 1, me: false }].map((author) => ({ ...author, me: false })) });
  expect(marks()).toEqual([[], [], []]);
  await press('Импортировать');
  await press('Продолжить', '.modal');
  const request = await service.next('POST /api/import/run');
  expect(request.body).toEqual({ token: 't1', me: [], title: `Импорт: ${'М'.repeat(72)}` });
  request.answer({ chat: { id: 5, type: 'group', title: 'Импорт' }, pending: false, imported: 1, media: 2 });
  await until(() => expect(text()).toContain('Импортировано 1 сообщение, 2 файла.'));
  await press('Импортировать ещё');
  expect(text()).toContain('Переезжайте со всей историей');
});

test('of many chats the first 60 can be chosen; a file that is too large or can’t be read leads back', async () => {
  openImport();
  // One byte above 200 MB is refused before anything is uploaded, so no request has to be
  // answered.
  await choose(200 * 1024 * 1024 + 1);
  await until(() => expect(document.body.textContent).toContain('Файл больше 200 МБ'));
  await choose();
  const chats = Array.from({ length: 80 }, (_, index) => ({ index, name: `Чат ${index}`, count: 2, type: 'personal_chat' }));
  (await service.next('POST /api/import/parse')).answer({ choose: chats });
  await until(() => expect($$('.sheet .action')).toHaveLength(60));
  // The last button shown stands for the chat with index 59, which goes out with the second
  // request.
  $$('.sheet .action')[59].click();
  const second = await service.next('POST /api/import/parse');
  expect(second.body).toMatchObject({ chat_index: 59 });
  second.answer({ error: 'Архив повреждён' }, 400);
  await until(() => expect(document.body.textContent).toContain('Архив повреждён'));
  expect(text()).toContain('Переезжайте со всей историей');
});
