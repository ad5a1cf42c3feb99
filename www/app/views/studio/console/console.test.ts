import { afterEach, beforeEach, expect, test } from 'vitest';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { press, shown } from '#kit/testing';
import { openDevStudio } from '../page';

beforeEach(async () => {
  document.body.innerHTML = '<div id="app"></div>';
  localStorage.removeItem('ds_hist');
  state.me = { id: 1, name: 'Я' };
  service.open = [];
  service.always = ({ path }) => {
    if (path.endsWith('/script')) return { status: 'running', hosting: true };
    const files = [{ path: 'lib', dir: true }, { path: 'lib/a.js' }, { path: 'main.js' }];
    return path.endsWith('/files') ? { files, entry: 'main.js', usage: 1, quota: 2 } : undefined;
  };
  openDevStudio({ id: 9, name: 'Погода', username: 'bot' });
  // The file tree has to be there first, since Tab completes from the loaded files.
  await shown(() => $('.ds-tree [data-id="main.js"]'));
});
afterEach(() => closeAllPages());

const input = () => $<HTMLInputElement>('.ds-term input')!;
const key = (name: string) => input().dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true }));
const enter = (line: string) => {
  input().value = line;
  key('Enter');
};
/**
 * Skips the greeting, which is the first paragraph.
 */
const printed = () =>
  $$('.ds-term p')
    .slice(1)
    .map(({ textContent, className }) => `${className} ${textContent}`.trim());

test('a line waits for the one before it, and goes out in the folder that it left', async () => {
  enter('cd lib');
  enter('rm a.js');
  const first = await service.next('POST /api/mybots/9/term');
  expect(first.body).toEqual({ line: 'cd lib', cwd: '' });
  // The second line isn't sent while the first one is unanswered, because its folder isn't known
  // yet.
  expect(service.open).toEqual([]);
  first.answer({ cwd: 'lib' });
  const second = await service.next('POST /api/mybots/9/term');
  expect(second.body).toEqual({ line: 'rm a.js', cwd: 'lib' });
  second.answer({ out: 'Нет прав', error: true, cwd: 'lib' });
  await until(() => expect(printed()).toEqual(['cmd bot:~$ cd lib', 'cmd bot:~/lib$ rm a.js', 'err Нет прав']));
  enter('ls');
  (await service.next('POST /api/mybots/9/term')).answer({ error: 'Сервис не отвечает' }, 502);
  await until(() => expect(printed().at(-1)).toBe('err ✖ Сервис не отвечает'));
});

test('earlier lines come back, each once, and no password stays on the device', async () => {
  // All three lines enter the history at once, before any of them runs. The repeated `history` is
  // kept once, and ` clear ` is stored with its spaces although the command is recognised without
  // them.
  for (const line of ['history', 'history', ' clear ']) enter(line);
  await until(() => expect($$('.ds-term p')).toEqual([]));
  enter('env TOKEN=secret');
  (await service.next('POST /api/mybots/9/term')).answer({});
  // The `env` line is missing only from the stored copy; the arrow keys below still find it.
  expect(JSON.parse(localStorage.ds_hist)).toEqual([' clear ', 'history']);
  const seen = ['ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowDown'].map((name) => {
    key(name);
    return input().value;
  });
  // There are three lines, so the fourth ArrowUp finds nothing older and leaves `history` in the
  // field. The third ArrowDown goes past the newest line and empties it.
  expect(seen).toEqual(['env TOKEN=secret', ' clear ', 'history', 'history', ' clear ', 'env TOKEN=secret', '']);
});

// `cat l` offers only the folder, because its content appears once the slash is typed. `st` fits
// three commands, so they are printed and the field keeps its text.
test.each([
  ['hel', 'help '],
  ['cat m', 'cat main.js'],
  ['cat l', 'cat lib/'],
  ['cat lib/', 'cat lib/a.js'],
  ['st', 'st'],
  ['nothing', 'nothing'],
])('Tab makes of %j %j', async (line, now) => {
  input().value = line;
  key('Tab');
  expect(input().value).toBe(now);
  if (line === 'st') expect(printed().at(-1)).toBe('dim start   stop   status');
});

test('the log shows what its filter lets through, and an error is marked until it is seen', async () => {
  const say = (level: string, text: string) => bus.emit('ws:bothost:log', { bot_id: 9, level, text, t: Date.now() } as never);
  const alert = () => $$('.ds-alert').some((mark) => !mark.hidden);
  say('info', '<b>one</b>');
  expect(alert()).toBe(false);
  say('error', 'two');
  expect(alert()).toBe(true);
  await press('Журнал');
  expect(alert()).toBe(false);
  const rows = () =>
    $$('.ds-log p')
      .filter((row) => row.checkVisibility())
      .map((row) => $('span', row)!.textContent);
  expect(rows()).toEqual(['<b>one</b>', 'two']);
  await press('Ошибки');
  say('warn', 'three');
  say('error', 'four');
  // `three` was added too, but as a warning it stays hidden under this filter.
  expect(rows()).toEqual(['two', 'four']);
});
