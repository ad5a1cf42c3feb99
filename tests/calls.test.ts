/*
 * Runs real calls between browser pages through the service, without the application's interface.
 * The call modules are bundled once into a script. `device` evaluates it in a bare page, signs in
 * there and waits for the socket, and only then can a test drive calls from outside. State lives
 * on `window` of each page: `one` or `group` holds the current call, and `opened` collects the
 * tracks it got from getUserMedia. The checks poll those globals, since sound and pictures take a
 * while to arrive.
 */
import { resolve } from 'node:path';
import type { Page } from '@playwright/test';
import { build } from 'vite';
import type { User } from '#common/types';
import type { GroupCall } from '../www/app/views/calls/group/call';
import type { OneCall } from '../www/app/views/calls/one/call';
import { expect, test } from './local';

declare global {
  interface Window {
    /**
     * Exists only after `device` has evaluated the bundle in that page.
     */
    parts: typeof import('./callparts');
    one?: OneCall;
    group?: GroupCall;
    /** All tracks that were opened. */
    opened: MediaStreamTrack[];
  }
}

let script: Promise<string> | undefined;
/**
 * Keeps the promise and not its result, so `device` calls that run side by side share one build
 * instead of each starting their own.
 */
const bundle = (): Promise<string> =>
  (script ??= (async () => {
    // As an iife the bundle leaves a plain variable `parts`, which an evaluated string can copy to
    // `window`. The exports of an ES module couldn't be reached that way.
    const lib = { entry: resolve('tests/callparts.ts'), formats: ['iife' as const], name: 'parts' };
    const made = await build({ configFile: false, logLevel: 'error', build: { write: false, minify: false, lib } });
    // A build with a list of formats gives one result for each format, so the only one is at index
    // 0.
    return (made as unknown as { output: { code: string }[] }[])[0].output[0].code;
  })());

/** Signs somebody in on an empty page of the service, and gives it the modules of calls. */
async function device(page: Page, url: string, login: string, password: string): Promise<User> {
  // A JSON file runs no code of the application, yet gives the page the origin of the service,
  // against which '/api/auth/login' resolves.
  await page.goto(new URL('manifest.json', url).href);
  await page.evaluate(`${await bundle()}; window.parts = parts`);
  return page.evaluate(
    async ([username, password]) => {
      const { api, bus, OneCall, setToken, socket, state } = window.parts;
      window.opened = [];
      // Bound, because getUserMedia throws when it is called apart from its object. The wrapper is
      // in place before any call exists, so `opened` misses no track.
      const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
      navigator.mediaDevices.getUserMedia = async (devices) => {
        const stream = await ask(devices);
        window.opened.push(...stream.getTracks());
        return stream;
      };
      const { token, user } = await api.post<{ token: string; user: User }>('/api/auth/login', { username, password });
      await setToken(token);
      state.me = user as typeof state.me;
      // Only keeps the incoming call. Nothing is accepted until the test does so through
      // `window.one`.
      bus.on('ws:call:incoming', ({ call_id, from, video }) => {
        window.one = new OneCall(call_id, from, video, false, () => {});
      });
      // Listens before the socket opens, so the event can't slip by in between.
      const open = new Promise<void>((done) => bus.on('ws:open', () => done()));
      socket.open();
      await open;
      return user;
    },
    [login, password],
  );
}

/** Which videos and voices arrive from the others. */
const hears = (page: Page): Promise<string[]> =>
  page.evaluate(async () => {
    const { one, group } = window;
    // One entry for each other person: a single one in a call of two, one per peer in a group,
    // none without a call.
    const all = one ? [one.tracks] : [...(group?.peers.values() ?? [])].map(({ tracks }) => tracks);
    const found: string[] = [];
    for (const tracks of all) {
      const video = document.createElement('video');
      video.muted = true;
      const picture = tracks.get('picture');
      if (picture) {
        video.srcObject = new MediaStream([picture]);
        // play() can stay pending while no frame arrives, so one second is the limit. Whichever
        // ends first, the width decides: it is 0 until a frame has come.
        await Promise.race([video.play(), new Promise((done) => setTimeout(done, 1000))]);
        if (video.videoWidth) found.push('picture');
      }
      const voice = tracks.get('mic');
      if (!voice) continue;
      // Chromium only delivers a voice that is played somewhere.
      const player = new Audio();
      player.muted = true;
      player.srcObject = new MediaStream([voice]);
      const context = new AudioContext();
      const level = new AnalyserNode(context);
      context.createMediaStreamSource(new MediaStream([voice])).connect(level);
      const samples = new Float32Array(level.fftSize);
      // Looks up to 40 times, 50 ms apart, so silence takes about two seconds to be believed. One
      // sample beyond 0.01 in either direction is enough for a voice.
      for (let tries = 0; tries < 40; tries++) {
        await new Promise((done) => setTimeout(done, 50));
        level.getFloatTimeDomainData(samples);
        if (!samples.some((sample) => Math.abs(sample) > 0.01)) continue;
        found.push('voice');
        break;
      }
      // Polling runs this function again and again, so the player and the audio context must not
      // pile up.
      player.srcObject = null;
      await context.close();
    }
    return found;
  });

/**
 * A stopped track stays in the list as 'ended', so only live ones mean that a camera or microphone
 * is still in use.
 */
const openTracks = (page: Page): Promise<number> =>
  page.evaluate(() => window.opened.filter(({ readyState }) => readyState === 'live').length);

// Each page encodes and decodes video for all others.
test.slow();

test('two people see and hear each other through the service, and nothing stays open', async ({ browser, service }) => {
  const people = ['anya', 'ilya'];
  // Each person gets a browser context of their own, because pages of one context would share the
  // stored session.
  const pages = await Promise.all(people.map(async () => (await browser.newContext()).newPage()));
  const passwords = await Promise.all(people.map((login) => service.passwordOf(login)));
  const [, ilya] = await Promise.all(pages.map((page, at) => device(page, service.url, people[at], passwords[at])));
  const [hers, his] = pages;
  await hers.evaluate(async (user) => {
    const { OneCall } = window.parts;
    window.one = new OneCall('first', user, true, true, () => {});
    await window.one.place();
  }, ilya);
  await expect.poll(() => his.evaluate(() => window.one?.stage)).toBe('incoming');
  // Ringing alone must not open the camera or microphone; that waits for `accept`.
  expect(await openTracks(his)).toBe(0);
  await his.evaluate(() => window.one?.accept());
  for (const page of pages) await expect.poll(() => hears(page)).toEqual(['picture', 'voice']);
  await hers.evaluate(() => window.one?.devices.setMic(false));
  await expect.poll(() => hears(his)).toEqual(['picture']);

  // Signing out ends the call.
  await hers.evaluate(() => window.parts.endPage());
  await expect.poll(() => his.evaluate(() => window.one?.reason)).toBe('hangup');
  // Needs no polling: once the other side knows the reason, both pages must have stopped their
  // tracks.
  for (const page of pages) expect(await openTracks(page)).toBe(0);
});

test('three people in a group see and hear each other, whoever comes last and whoever loses the line', async ({ browser, service }) => {
  const people = ['anya', 'ilya', 'viktor'];
  const pages = await Promise.all(people.map(async () => (await browser.newContext()).newPage()));
  const passwords = await Promise.all(people.map((login) => service.passwordOf(login)));
  const users = await Promise.all(pages.map((page, at) => device(page, service.url, people[at], passwords[at])));
  const members = users.slice(1).map(({ id }) => id);
  const chat = await pages[0].evaluate(
    (members) =>
      window.parts.api.post<{ id: number; title: string }>('/api/chats', { type: 'group', title: 'Трое', is_public: false, members }),
    members,
  );
  // Each `enter` is awaited before the next page follows, so the second person finds one other in
  // the call and the third finds two.
  for (const page of pages)
    await page.evaluate(async (chat) => {
      const { enter, GroupCall } = window.parts;
      window.group = new GroupCall(chat, 'call');
      await enter(window.group, true);
    }, chat);
  // Each page gets two others, and `hears` lists the picture before the voice for each of them.
  const all = ['picture', 'voice', 'picture', 'voice'];
  for (const page of pages) await expect.poll(() => hears(page), { timeout: 30_000 }).toEqual(all);

  const [hers, his] = pages;
  // Object.assign returns the group itself, so `changed` runs on it with `silent` already set. The
  // others then see it as `muted`.
  await his.evaluate(() => Object.assign(window.group!, { silent: true }).changed());
  const muted = (page: Page) => page.evaluate((id) => window.group?.peers.get(id)?.muted, users[1].id);
  await expect.poll(() => muted(hers)).toBe(true);
  // After a reconnect, everything works as before.
  await his.evaluate(() => {
    window.parts.socket.close();
    window.parts.socket.open();
  });
  await expect.poll(() => hears(his)).toEqual(all);
  // The mute was set before the line dropped, so it has to survive the reconnect without being set
  // again.
  expect(await muted(hers)).toBe(true);
  await his.evaluate(() => window.group?.end());
  // Of the two peers only the third person is left.
  await expect.poll(() => hers.evaluate(() => window.group?.peers.size)).toBe(1);
  await Promise.all(pages.map((page) => page.evaluate(() => window.group?.end())));
  for (const page of pages) expect(await openTracks(page)).toBe(0);
});
