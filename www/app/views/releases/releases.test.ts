/*
 * Tests the update check in a browser, in the Android application and in the program for
 * computers. The object on `window.QuorvexNative` decides which of them applies, and `answer` sets
 * what the service returns about releases. `checkUpdate` ends only after the user's choice when it
 * opens a dialog, so there the tests start it with `void`, wait for the dialog and press a button.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppRelease } from '#common/records/releases';
import { bus } from '#core/bus';
import { type Asked, service, until } from '#core/standin';
import { openGate } from '#kit/gate';
import { $, $$, h, html } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { checkUpdate } from './check';
import { versionValue } from './desktop';

const RELEASE: AppRelease = {
  version_code: 58,
  version_name: '3.8.0',
  url: '/uploads/vantiro.apk',
  size: 24 * 1_048_576,
  changelog: 'Темы <b>оформления</b>',
};
const installApk = vi.fn();
const openUrl = vi.fn();
/**
 * The default version code is the text "57", cast to pass as a number, so the checks also run
 * against a bridge that returns text.
 */
const phone = (code: unknown = '57') => ({ appVersionCode: () => code as number, appVersionName: () => '3.7.5', installApk, openUrl });
const answer = (release: unknown) => {
  service.always = ({ path }: Asked) => (path.startsWith('/api/app/') ? release : undefined);
};

const dialog = () => $('.modal');
const press = (label: string) =>
  $$('.modal .btn')
    .find(({ textContent }) => textContent === label)!
    .click();
const gone = () => until(() => expect(dialog()).toBeNull());
const said = () => $$('.toast').map(({ textContent }) => textContent);

// Storage is emptied here, but `offered` in the check and `up` in the blocker are module state and
// last through all the tests. Another test that expects release 58 to be offered unasked would
// therefore get no dialog.
beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  localStorage.clear();
  vi.clearAllMocks();
});
afterEach(async () => {
  closePanels();
  delete window.QuorvexNative;
});

test('in a browser there is nothing to install, and nobody is asked', async () => {
  const before = service.count('GET /api/app');
  await checkUpdate();
  expect(said()).toEqual([]);
  await checkUpdate({ manual: true });
  expect(said()).toEqual(['Обновления устанавливаются в приложении для Android']);
  expect(service.count('GET /api/app')).toBe(before);
});

test('a release is offered once; put off, it waits until the user asks', async () => {
  const marked = vi.fn();
  const stop = bus.on('update:available', marked);
  answer(RELEASE);
  window.QuorvexNative = phone('58');
  await checkUpdate({ manual: true });
  // Release 58 is not newer than the installed 58, so there is no event either.
  expect([said(), marked.mock.calls.length]).toEqual([['У вас последняя версия ✓'], 0]);

  window.QuorvexNative = phone();
  void checkUpdate();
  await until(() => expect(dialog()?.textContent).toContain('у вас 3.7.5 (57) → новая 3.8.0 (58) · 24.0 МБ'));
  expect(dialog()!.textContent).toContain('Темы <b>оформления</b>');
  press('Позже');
  await gone();
  await checkUpdate();
  await checkUpdate({ release: { ...RELEASE } });
  // The three events are the offer and the two quiet checks after it: `offerApp` emits before it
  // looks at whether the release was put off.
  expect([dialog(), marked.mock.calls.length]).toEqual([null, 3]);

  // A check by hand passes over both the stored refusal and `offered`.
  void checkUpdate({ manual: true });
  await until(() => expect(dialog()).not.toBeNull());
  press('Обновить');
  await until(() => expect(installApk).toHaveBeenCalledWith(`${location.origin}/uploads/vantiro.apk`));
  await gone();
  // After a restart, the old release is still running.
  void checkUpdate({ manual: true });
  // `install` has stored 58 as tried while the phone still reports 57, so the same release comes
  // back with the warning.
  await until(() => expect(dialog()?.textContent).toContain('Похоже, прошлое обновление не установилось'));
  stop();
});

test('an update that has to be made stands above the lock, shows its download and can be tried again', async () => {
  const lock = h(html`<section aria-label="Код"></section>`);
  const { close } = openGate(lock, { level: 'app lock' });
  window.QuorvexNative = phone();
  // This can be awaited, because `demandUpdate` opens its screen and returns without waiting for
  // the user.
  await checkUpdate({ release: { ...RELEASE, mandatory: true } });
  const blocker = $('[aria-label="Обязательное обновление"]')!;
  expect([blocker.hidden, lock.hidden, $('#app')!.inert]).toEqual([false, true, true]);
  const button = $<HTMLButtonElement>('.btn', blocker)!;
  const look = () => [button.textContent!.trim(), button.disabled, $('.hint', blocker)!.textContent];
  button.click();
  expect(installApk).toHaveBeenCalledTimes(1);
  // The rows go to the same screen one after another. 61.6 is rounded to 62, a negative value
  // frees the button for another attempt, and 100 has to clear the error left by the row before.
  for (const [percent, words, off, fault] of [
    [61.6, 'Загрузка… 62%', true, ''],
    [-1, 'Повторить', false, 'Не удалось скачать обновление'],
    [100, 'Установить', false, ''],
  ] as const) {
    window.quorvexApkProgress!(percent);
    expect(look()).toEqual([words, off, fault]);
  }
  // The service repeats the frame after a lost connection, and the download goes on.
  await checkUpdate({ release: { ...RELEASE, mandatory: true } });
  // A rebuilt screen would have taken the old element off the page and started with the first
  // label of the button.
  expect([blocker.isConnected, look()[0]]).toEqual([true, 'Установить']);

  // When the bridge throws, `install` goes on to `saveFile`, which hands the address to `openUrl`
  // with `true`.
  installApk.mockImplementationOnce(() => {
    throw new Error('No permission');
  });
  button.click();
  expect(openUrl).toHaveBeenCalledWith(`${location.origin}/uploads/vantiro.apk`, true);
  close();
  // Closing the lock must not free the application while the update screen is still open.
  expect($('#app')!.inert).toBe(true);
});

test('the program for computers goes by its version and leads to the installer', async () => {
  // "1.10.0" gives 1,000,000 + 10 × 1,000 = 1,010,000. Parts that are absent or not numbers count
  // as 0.
  expect(['1.10.0', '1.9.0', '1.9', 'beta', undefined].map(versionValue)).toEqual([1_010_000, 1_009_000, 1_009_000, 0, 0]);
  window.QuorvexNative = { isDesktop: true, appVersionName: () => '1.9.0', openUrl };
  answer({ version: '1.9.0', url: '/download/windows' });
  await checkUpdate({ manual: true });
  expect(said()).toEqual(['У вас последняя версия ✓']);
  answer({ version: '1.10.0', url: '/download/windows', size: 24 * 1_048_576, mandatory: true });
  // A mandatory release ignores what was put off, so the second check offers it again.
  for (let times = 0; times < 2; times++) {
    void checkUpdate();
    await until(() => expect(dialog()?.textContent).toMatch(/1\.10\.0 для Windows\s*24 МБ/));
    press('Скачать');
    await gone();
  }
  expect(openUrl.mock.calls).toEqual(Array(2).fill([`${location.origin}/download/windows`, false]));
});
