/*
 * Drives the whole studio through its page: clicks in the tree, keys in the text field and stubbed
 * service requests. Before each test a new studio opens with fresh texts, from which reads are
 * answered. Writes stay open until a test takes them with `service.next` and answers, so it can
 * act while a request is under way. Changing `texts` within a test plays the part of another
 * window or of a rename on the server.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { bus } from '#core/bus';
import { type Asked, service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages } from '#kit/pages';
import { press, shown, write } from '#kit/testing';
import { openDevStudio } from '../page';

const FILES = ['lib', 'lib/a.js', 'lib/b.js', 'main.js', 'data.json'];
/**
 * Serves as both the content and the version of each file, so a version in a request body shows
 * which text it was based on.
 */
let texts: Record<string, string>;
/** Answers reading requests automatically. The tests answer those that write. */
const answers = ({ method, path }: Asked): unknown => {
  const { pathname, searchParams } = new URL(path, location.href);
  if (pathname.endsWith('/script')) return { status: 'stopped', hosting: true, logs: [], templates: {} };
  if (pathname.endsWith('/files'))
    return { files: FILES.map((file) => ({ path: file, dir: !file.includes('.') })), entry: 'main.js', usage: 10, quota: 100 };
  // A path without a text gives undefined, which leaves the request open for the test to answer.
  const text = texts[searchParams.get('path') ?? ''];
  return method === 'GET' && pathname.endsWith('/file') && text !== undefined ? { text, version: text } : undefined;
};

beforeEach(async () => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  texts = { 'lib/a.js': 'a', 'lib/b.js': 'b', 'main.js': 'main', 'data.json': '{}' };
  service.open = [];
  service.always = answers;
  openDevStudio({ id: 9, name: 'Погода', username: 'weather_bot' });
  await shown(() => $('.ds-tree [data-id="main.js"]'));
});
afterEach(() => {
  closePanels();
  closeAllPages();
});

/**
 * Sums up each tab in a string: `lib/a.js*!` has unsaved changes and is the active one.
 */
const tabs = () =>
  $$('.ds-strip > span').map((tab) => `${tab.dataset.id}${$('.ds-dirty', tab) ? '*' : ''}${tab.matches('.active') ? '!' : ''}`);
const open = async (path: string) => {
  $(`.ds-tree [data-act="open"][data-id="${path}"]`)!.click();
  await until(() => expect($('.ds-strip .active')?.dataset.id).toBe(path));
};
const field = () => $<HTMLTextAreaElement>('.ds-text > textarea')!;
/**
 * Replaces the whole text rather than adding to it.
 */
const type = (text: string) => write(field(), text);
const drawn = () => $$('.ds-code > div').map(({ textContent }) => textContent);
/**
 * A scripted key press has no default action in the browser, so what changes comes from the
 * studio's own handlers.
 */
const key = (name: string, more: KeyboardEventInit = {}) =>
  field().dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more }));

test('the coloured layer holds what is typed, line by line', async () => {
  await open('lib/a.js');
  // The order tests the reuse of rows: the second text only drops the middle row of the first, and
  // the last keeps three rows from the end of the fourth. The empty text still has one row.
  for (const text of ['one\ntwo\nthree', 'one\nthree', '', '\n\nif (x)\n', 'one\ntwo\n\nif (x)\n']) {
    type(text);
    await until(() => expect(drawn()).toEqual(text.split('\n')));
    expect($('.ds-lines')!.textContent).toBe(
      text
        .split('\n')
        .map((_, at) => at + 1)
        .join('\n'),
    );
  }
});

test('of a long file the lines near the eye are drawn, with their numbers', async () => {
  await open('lib/a.js');
  $('.ds-code-view')!.style.height = '400px';
  // Each line holds its own number, to be compared with the number beside it, and the lengths vary
  // by 0 to 299 extra letters.
  type(Array.from({ length: 5000 }, (_, at) => `/* ${at + 1} */ ${'x'.repeat(at % 300)}`).join('\n'));
  for (const line of [3000, 10, 5000]) {
    $('.ds-edit')!.scrollTop = line * 22 - 200;
    await until(() => expect(drawn().some((text) => text?.startsWith(`/* ${line} */`))).toBe(true));
    // At most 18 lines fit into 400 pixels and 40 more are drawn on either side, so about 100 rows
    // are expected, not 5000.
    expect(drawn().length).toBeLessThan(200);
    expect($('.ds-lines')!.textContent!.split('\n')).toEqual(drawn().map((text) => /\d+/.exec(text!)![0]));
  }
  const { scrollWidth, clientWidth, scrollHeight, clientHeight } = field();
  // If the text didn't fit, the field would scroll and no longer match the coloured text.
  expect([scrollWidth <= clientWidth, scrollHeight <= clientHeight]).toEqual([true, true]);
});

test('the keys for pages and ends take the caret along, and the text under it', async () => {
  await open('lib/a.js');
  $('.ds-code-view')!.style.height = '400px';
  type(Array.from({ length: 100 }, (_, at) => `line ${at}`).join('\n'));
  field().setSelectionRange(3, 3);
  const lineAt = (at: number) => field().value.slice(0, at).split('\n').length - 1;
  const seen = () => {
    const { scrollTop, clientHeight } = $('.ds-edit')!;
    return [Math.ceil(scrollTop / 22), Math.floor((scrollTop + clientHeight) / 22)];
  };
  const press = (name: string, more?: KeyboardEventInit) => {
    key(name, more);
    const { selectionStart, selectionEnd, selectionDirection } = field();
    const line = lineAt(selectionDirection === 'backward' ? selectionStart : selectionEnd);
    const [from, to] = seen();
    // A line partly cut off at the top still counts, hence the slack of one.
    expect(line >= from - 1 && line <= to, `line ${line} among ${from} to ${to}`).toBe(true);
    return line;
  };
  const page = press('PageDown');
  expect(page).toBeGreaterThan(5);
  expect(page).toBeLessThan(30);
  expect(press('PageDown', { shiftKey: true })).toBe(2 * page);
  expect([field().selectionStart, field().selectionEnd].map(lineAt)).toEqual([page, 2 * page]);
  expect(press('End', { ctrlKey: true })).toBe(99);
  expect([press('PageUp'), press('Home', { ctrlKey: true })]).toEqual([99 - page, 0]);
});

test('Tab, Enter and comments can be undone, also after a look at another file', async () => {
  await open('lib/a.js');
  type('if (x) {');
  // `execCommand` types into the focused element, so short edits need the focus here.
  field().focus();
  field().setSelectionRange(8, 8);
  key('Enter');
  expect(field().value).toBe('if (x) {\n  ');
  const lines = Array.from({ length: 40 }, (_, at) => `line ${at}`).join('\n');
  type(lines);
  field().select();
  // Forty lines are too many for `execCommand`, so this edit and the next go through
  // `setRangeText`, and undoing them rests on the editor's own steps.
  key('Tab');
  key('/', { ctrlKey: true });
  expect(field().value).toMatch(/^ {2}\/\/ line 0\n {2}\/\/ line 1\n/);
  await open('lib/b.js');
  key('z', { ctrlKey: true });
  expect(field().value).toBe(texts['lib/b.js']);
  await open('lib/a.js');
  // Four steps go back, newest first: the comment, Tab, the typed lines, and Enter. The undo steps
  // were kept with the file while its tab was hidden.
  const undone = Array.from({ length: 4 }, () => {
    key('z', { ctrlKey: true });
    return field().value;
  });
  expect(undone).toEqual([lines.replace(/^/gm, '  '), lines, 'if (x) {\n  ', 'if (x) {']);
  key('Z', { ctrlKey: true, shiftKey: true });
  expect(field().value).toBe('if (x) {\n  ');
});

test('what is typed while a save is under way is still to be saved', async () => {
  await open('lib/a.js');
  type('one');
  expect(tabs()).toContain('lib/a.js*!');
  key('s', { ctrlKey: true });
  const first = await service.next('PUT /api/mybots/9/file');
  type('two');
  key('s', { ctrlKey: true });
  // The second Ctrl+S must wait: the first request was already taken, so nothing else may be open.
  expect(service.open).toEqual([]);
  first.answer({});
  const second = await service.next('PUT /api/mybots/9/file');
  // The first save names the version that was read. Its answer gave no new version, so the second
  // names none.
  expect([first.body, second.body]).toEqual([
    { path: 'lib/a.js', text: 'one', version: 'a' },
    { path: 'lib/a.js', text: 'two' },
  ]);
  expect(tabs()).toContain('lib/a.js*!');
  second.answer({});
  await until(() => expect(tabs()).toContain('lib/a.js!'));
  // The mark depends on comparing with the saved text: going back to `two` clears it.
  type('three');
  type('two');
  expect(tabs()).toContain('lib/a.js!');
});

test('JSON with a fault is not saved', async () => {
  await open('data.json');
  type('{');
  key('s', { ctrlKey: true });
  await shown(() => $$('.toast').find(({ textContent }) => textContent?.startsWith('Ошибка в JSON: ')));
  expect(tabs()).toContain('data.json*!');
  expect(service.open).toEqual([]);
});

test('a closed tab leaves its place to the next one, and with changes it asks first', async () => {
  for (const path of ['lib/a.js', 'lib/b.js', 'data.json']) await open(path);
  await open('lib/b.js');
  type('changed');
  await press('Закрыть b.js');
  await press('Отмена');
  await until(() => expect($('.modal')).toBeNull());
  expect(tabs()).toContain('lib/b.js*!');
  await press('Закрыть b.js');
  await press('Закрыть');
  await until(() => expect(tabs()).toEqual(['lib/a.js', 'data.json!']));
});

test('a file that is renamed keeps its text, also one that is still on its way', async () => {
  await open('lib/a.js');
  type('mine');
  service.always = (asked) => (asked.path.includes('b.js') ? undefined : answers(asked));
  $('.ds-tree [data-act="open"][data-id="lib/b.js"]')!.click();
  const late = await service.next('GET /api/mybots/9/file?path=lib%2Fb.js');
  $('.ds-tree [data-act="menu"][data-id="lib"]')!.click();
  await press('Переименовать / переместить');
  (await shown(() => $<HTMLInputElement>('.modal input'))).value = 'src';
  await press('Готово');
  (await service.next('POST /api/mybots/9/files/op')).answer({});
  await until(() => expect(tabs()).toContain('src/a.js*!'));
  // The late request fails for the old path, so the studio must read again under the new one,
  // where this text awaits it.
  texts['src/b.js'] = 'b';
  service.always = answers;
  late.answer({ error: 'Нет такого файла' }, 404);
  await until(() => expect(tabs()).toEqual(['src/a.js*', 'src/b.js!']));
  $('.ds-strip [title="src/a.js"]')!.click();
  expect(field().value).toBe('mine');
  key('s', { ctrlKey: true });
  expect((await service.next('PUT /api/mybots/9/file')).body).toEqual({ path: 'src/a.js', text: 'mine', version: 'a' });
});

test('of two files tapped quickly the last one shows, and each is read once', async () => {
  service.always = (asked) => (/path=lib/.test(asked.path) ? undefined : answers(asked));
  for (const path of ['lib/a.js', 'lib/a.js', 'lib/b.js']) $(`.ds-tree [data-act="open"][data-id="${path}"]`)!.click();
  const [a, b] = [await service.next('GET /api/mybots/9/file?path=lib%2Fa'), await service.next('GET /api/mybots/9/file?path=lib%2Fb')];
  // Three clicks made two requests: the second click on a.js joined the first read.
  expect(service.open).toEqual([]);
  b.answer({ text: 'b' });
  await until(() => expect(field()?.value).toBe('b'));
  // The earlier click is answered last; it gets its tab but must not take over the view.
  a.answer({ text: 'a' });
  await until(() => expect(tabs()).toContain('lib/a.js'));
  expect(field().value).toBe('b');
});

test('leaving asks while something is not saved', async () => {
  await open('lib/a.js');
  type('mine');
  $('.ds-head [data-back]')!.click();
  await shown(() => $$('.modal h2').find(({ textContent }) => textContent === 'Выйти без сохранения?'));
  await press('Выйти');
  await until(() => expect($('.ds-pg')).toBeNull());
});

test('two windows at one file: what was left alone follows, and of two texts the user chooses', async () => {
  await open('main.js');
  const saved = (version: string) => bus.emit('ws:bothost:file', { bot_id: 9, path: 'main.js', version });
  // The text must be in place before the event, because the event makes the studio read the file
  // again.
  texts['main.js'] = 'other';
  saved('other');
  await until(() => expect(field().value).toBe('other'));

  const conflict = async (answer: string) => {
    type('mine');
    texts['main.js'] = 'newer';
    saved('newer');
    key('s', { ctrlKey: true, code: 'KeyS' });
    const request = await service.next('PUT');
    // The save names `other`, the version the edit began from, although `newer` was announced;
    // that is what lets the service refuse with 409.
    expect(request.body).toEqual({ path: 'main.js', text: 'mine', version: 'other' });
    request.answer({ error: 'main.js уже изменили' }, 409);
    await shown(() => $('.modal'));
    await press(answer);
  };
  await conflict('Отмена');
  await until(() => expect([$('.modal'), field().value, tabs()]).toEqual([null, 'mine', ['main.js*!']]));
  await conflict('Сохранить мой');
  const again = await service.next('PUT');
  // The repeated save leaves out the version, so it no longer claims to rest on `other`.
  expect(again.body).toEqual({ path: 'main.js', text: 'mine' });
  // Naming `other` again lets the next call of `conflict` expect the same version.
  again.answer({ version: 'other' });
  await until(() => expect(tabs()).toEqual(['main.js!']));
  type('more');
  await conflict('Взять новый');
  await until(() => expect([field().value, tabs()]).toEqual(['newer', ['main.js!']]));
});
