/*
 * Runs calls between real pages and judges them by what the others get: the names of tiles,
 * running video and the devices still open. talkInGroup sets up a fresh group through the service
 * and returns once video runs both ways, so its tests start from a working call. The last test
 * uses an existing group and compares the places of shared players instead. Some changes are made
 * by requests to the service, others while one person's line is cut.
 */
import type { Locator, Page } from '@playwright/test';
import { openDevices, watchDevices } from './devices';
import { expect, openSettings, openTalk, test } from './local';

/**
 * For whatever waits for media to connect or for a lost line to recover.
 */
const LONG = { timeout: 40_000 };

/**
 * The microphone's button is "Микрофон" while it is on and "Вкл. микр." while it is off, so the
 * name used also checks the state.
 */
const key = (page: Page, name: string): Locator =>
  page.getByRole('navigation', { name: 'Управление звонком' }).getByRole('button', { name });

/** A participant's tile. Its name also says what is switched off. */
const tile = (page: Page, name: string | RegExp): Locator => page.getByRole('group', { name, exact: true });

/**
 * Video counts as running only if its time grows: 2.1 and then 2.4 passes, while a frozen 2.1
 * fails after three seconds. The whole block is then repeated with a new starting time, since a
 * replaced stream may begin from zero again.
 */
const moves = (place: Locator): Promise<void> =>
  expect(async () => {
    const film = place.locator('video');
    // A stream without a picture has no videoWidth and gives 0, so sound alone doesn't pass.
    const time = () => film.evaluate((video: HTMLVideoElement) => (video.videoWidth ? video.currentTime : 0));
    const from = await time();
    expect(from).toBeGreaterThan(0);
    await expect.poll(time, { timeout: 3000 }).toBeGreaterThan(from);
  }).toPass(LONG);

/** Sends requests to the service with this token. */
const asking =
  (host: string, token: string) =>
  async <T>(method: string, path: string, body?: object): Promise<T> => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
    // Without a body, JSON.stringify gives undefined and fetch sends none, as GET requires.
    return (await fetch(`http://${host}/api/${path}`, { method, headers, body: JSON.stringify(body) })).json() as Promise<T>;
  };

/** Starts a video call in a group of two, with a wide window for the first. */
async function talkInGroup(hers: Page, his: Page, ask: ReturnType<typeof asking>) {
  // The service wants members by number, and his own page keeps that number.
  const ilya = await his.evaluate(() => JSON.parse(localStorage.qx_me).id as number);
  const { id } = await ask<{ id: number }>('POST', 'chats', { type: 'group', title: 'Двое в лодке', is_public: false, members: [ilya] });
  // Comes before the call, so that the devices opened for it are noticed.
  for (const page of [hers, his]) await watchDevices(page);
  const talk = await openTalk(hers, 'Двое в лодке');
  await talk.getByRole('button', { name: 'Видеозвонок' }).click();
  await his.getByRole('button', { name: 'Аня Ветрова зовёт в видеозвонок' }).click();
  await moves(tile(hers, 'Илья Кравцов'));
  await moves(tile(his, 'Аня Ветрова'));
  return { talk, id, ilya };
}

test('who answers one person is neither seen nor heard by the group, and is back as they were when that call is over', async ({
  signIn,
  service,
}) => {
  const [hers, his, sonyas] = [await signIn('anya'), await signIn('ilya'), await signIn('sonya')];
  await talkInGroup(hers, his, asking(service.host, await service.tokenOf('anya')));
  await (await openTalk(sonyas, 'Аня Ветрова')).getByRole('button', { name: 'Позвонить' }).click();
  await hers.getByRole('button', { name: 'Принять' }).click();
  // The tile's name must match in full, so this asks for both states at once. After the private
  // call the bare name is expected, which means that both are gone.
  const paused = tile(his, 'Аня Ветрова, не слышит, микрофон выключен');
  await expect(paused).toBeVisible();
  await expect(paused.locator('video')).toBeHidden();
  await sonyas.getByRole('button', { name: 'Завершить' }).click();
  await moves(tile(his, 'Аня Ветрова'));
  // One camera and one microphone: the private call has left nothing open.
  expect(await openDevices(hers)).toBe(2);
});

test('a time-out ends what somebody is saying until it is over; then they switch their microphone on themselves', async ({
  signIn,
  service,
}) => {
  const [hers, his] = [await signIn('anya'), await signIn('ilya')];
  const ask = asking(service.host, await service.tokenOf('anya'));
  const { id, ilya } = await talkInGroup(hers, his, ask);
  // True only for an audio track that is both enabled and live, so a muted track and a stopped one
  // both count as silent.
  const speaks = () =>
    his.evaluate(() => window.openedTracks.some(({ kind, enabled, readyState }) => kind === 'audio' && enabled && readyState === 'live'));
  // Shows that the measure can be true, without which the later false would prove nothing.
  expect(await speaks()).toBe(true);
  await ask('POST', `chats/${id}/mute/${ilya}`, { minutes: 5 });
  await expect(his.getByText('У вас тайм-аут — говорить пока нельзя')).toBeVisible();
  await expect(tile(hers, 'Илья Кравцов, микрофон выключен')).toBeVisible();
  await key(his, 'Вкл. микр.').click();
  await expect(his.getByText('В этом канале у вас нет права говорить')).toBeVisible();
  expect(await speaks()).toBe(false);
  await ask('POST', `chats/${id}/mute/${ilya}`, { minutes: 0 });
  await expect(his.getByText('Вам снова можно говорить — включите микрофон')).toBeVisible();
  // The end of the time-out gives back the right to speak but doesn't switch the microphone on;
  // only the click below does.
  expect(await speaks()).toBe(false);
  await key(his, 'Вкл. микр.').click();
  await expect(tile(hers, 'Илья Кравцов')).toBeVisible();
  expect(await speaks()).toBe(true);
  // A tile's name says nothing of the camera, so the video is checked apart. It went off with the
  // time-out and needs its own button.
  await expect(tile(hers, 'Илья Кравцов').locator('video')).toBeHidden();
  await key(his, 'Камера').click();
  await moves(tile(hers, 'Илья Кравцов'));
});

test('a group talks, through a lost line, until one is put out and the other signs out', async ({ signIn, line, service }) => {
  const [hers, his] = [await signIn('anya', { viewport: { width: 1280, height: 800 } }), await signIn('ilya', { url: line.url })];
  const ask = asking(service.host, await service.tokenOf('anya'));
  const { talk, id, ilya } = await talkInGroup(hers, his, ask);

  await key(his, 'Микрофон').click();
  await expect(tile(hers, 'Илья Кравцов, микрофон выключен')).toBeVisible();
  await line.cut();
  // The others learn of changes made offline once the connection is back.
  await key(his, 'Не слышать').click();
  // Her change happens while he is offline, and his while he can't tell her, so reconnecting has
  // to carry news both ways.
  await key(hers, 'Камера').click();
  await line.open();
  await expect(tile(hers, 'Илья Кравцов, не слышит, микрофон выключен')).toBeVisible(LONG);
  await expect(tile(his, 'Аня Ветрова').locator('video')).toBeHidden(LONG);
  // The pattern finds his tile whatever states its name lists. His camera was never switched off,
  // so the picture has to return.
  await moves(tile(hers, /^Илья/));

  await key(his, 'Выйти').click();
  await expect(tile(hers, /^Илья/)).toBeHidden();
  expect(await openDevices(his)).toBe(0);
  const strip = await openTalk(his, 'Двое в лодке');
  await strip.getByRole('button', { name: 'Войти' }).click();
  // The bare name shows that he comes back hearing and with his microphone on, although he had
  // left with both off.
  await expect(tile(hers, 'Илья Кравцов')).toBeVisible();
  await expect(tile(hers, 'Илья Кравцов').getByText('Соединение…')).toBeHidden(LONG);
  await ask('DELETE', `chats/${id}/members/${ilya}`);
  await expect(his.getByText('Звонок завершён')).toBeVisible();
  await expect(tile(hers, /^Илья/)).toBeHidden();
  expect(await openDevices(his)).toBe(0);

  await hers.getByRole('button', { name: 'Свернуть' }).click();
  // The call must still be running in the background when she signs out, or its end would prove
  // nothing.
  await expect(talk.getByRole('button', { name: 'Вернуться' })).toBeVisible();
  await openSettings(hers, 'Выйти');
  await hers.getByRole('dialog').getByRole('button', { name: 'Выйти' }).click();
  // Ends within ten seconds: after a mere disconnect, the place would be kept for longer.
  const call = async () => (await ask<{ active_call: unknown }>('GET', `chats/${id}`)).active_call;
  await expect.poll(call, { timeout: 10_000 }).toBeNull();
});

test('a video from a device is at the same place for all: who comes later, who stops it, whose line was lost', async ({ signIn, line }) => {
  const [hers, his] = [await signIn('anya'), await signIn('ilya', { url: line.url })];
  const enter = async (page: Page) => (await openTalk(page, 'Поход на Ладогу')).getByRole('button', { name: 'Войти' }).click();
  const film = (page: Page) => page.locator('.watch-player > video');
  // Pausing first keeps the player exactly at the chosen place, which lets isAt compare without a
  // tolerance.
  const goTo = (page: Page, place: number) =>
    film(page).evaluate((video: HTMLVideoElement, place) => {
      video.pause();
      video.currentTime = place;
    }, place);
  // Gives false while the video plays or seeks, and false equals no number. Only a player resting
  // at the place passes.
  const isAt = (page: Page, place: number) =>
    expect
      .poll(() => film(page).evaluate((video: HTMLVideoElement) => video.paused && !video.seeking && video.currentTime), LONG)
      .toBe(place);

  await enter(hers);
  await key(hers, 'Вместе').click();
  const choosing = hers.waitForEvent('filechooser');
  await hers.getByRole('button', { name: 'Видео с устройства' }).click();
  // This path is relative, so the tests must be started from the directory that contains service.
  await (await choosing).setFiles('service/messages/seed/train.webm');
  await expect.poll(() => film(hers).evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0);
  // Players less than two seconds apart aren't corrected.
  await goTo(hers, 4);
  // He joins after the jump to 4, so he has to be given the current place. His own jump to 1 is
  // three seconds away, enough to be passed on to her.
  await enter(his);
  await isAt(his, 4);
  await goTo(his, 1);
  await isAt(hers, 1);

  await line.cut();
  // Moves from 1 to 5 while he is offline, so his player has to catch up after reconnecting.
  await goTo(hers, 5);
  await line.open();
  await isAt(his, 5);

  await hers.getByRole('button', { name: 'Остановить' }).click();
  await expect(his.getByText('Аня Ветрова остановил(а) совместный просмотр')).toBeVisible();
  await expect(film(his)).toBeHidden();
});
